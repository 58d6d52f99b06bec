const SECRET = /^(deviceId|userId|email)$|token/i;
/** Made of the device ids of those who write to each other. */
const THREAD_KEY = /(\/tambo-messages-thread\/)[^/]+/;

/** Signs that a terminal obeys, or that turn around what it shows. */
const UNSEEN = /[\p{Cc}\p{Cf}\p{Zl}\p{Zp}]/gu;

/** Words from outside, as whoever reads the log should see them. */
export const readable = (text: string): string => text.replace(UNSEEN, (sign) => encodeURIComponent(sign));

/** Longer than those that the app asks for. Who asks for long ones would soon push everything else out of the log. */
const LONGEST_ADDRESS = 300;
export const shortened = (text: string, longest: number): string => (text.length > longest ? `${text.slice(0, longest)}…` : text);

/** An address as it may be logged: the device id is the driver's only credential, so it never shows. */
export function withoutSecrets(address: string): string {
  const [path = '', query] = address.split(/\?(.*)/s);
  const shown = readable(path.replace(THREAD_KEY, '$1***'));
  if (query === undefined) return shortened(shown, LONGEST_ADDRESS);
  const fields = query.split('&').map((field) => {
    const [name = ''] = field.split('=', 1);
    return SECRET.test(name) ? `${name}=***` : field;
  });
  return shortened(`${shown}?${readable(fields.join('&'))}`, LONGEST_ADDRESS);
}
