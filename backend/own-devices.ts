/** The phone `@deviceId` itself and, once its driver has signed in, all others of the account. */
export const OWN_DEVICES = `
  SELECT @deviceId UNION
  SELECT other.device_id FROM signed_in_devices AS own JOIN signed_in_devices AS other USING (email) WHERE own.device_id = @deviceId`;
