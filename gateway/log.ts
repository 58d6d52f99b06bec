const SECRET = /^(deviceId|email)$|token/i;

/** An address as it may be logged: the device id is the driver's only credential, so it never shows. */
export function withoutSecrets(address: string): string {
  const start = address.indexOf('?') + 1;
  if (!start) return address;
  const fields = address.slice(start).split('&').map((field) => {
    const [name = ''] = field.split('=', 1);
    return SECRET.test(name) ? `${name}=***` : field;
  });
  return address.slice(0, start) + fields.join('&');
}
