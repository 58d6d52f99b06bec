const SECRET = /^(deviceId|userId|email)$|token/i;
/** Made of the device ids of those who write to each other. */
const THREAD_KEY = /(\/tambo-messages-thread\/)[^/]+/;

/** An address as it may be logged: the device id is the driver's only credential, so it never shows. */
export function withoutSecrets(address: string): string {
  const [path = '', query] = address.split(/\?(.*)/s);
  const shown = path.replace(THREAD_KEY, '$1***');
  if (query === undefined) return shown;
  const fields = query.split('&').map((field) => {
    const [name = ''] = field.split('=', 1);
    return SECRET.test(name) ? `${name}=***` : field;
  });
  return `${shown}?${fields.join('&')}`;
}
