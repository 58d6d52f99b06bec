/** The whole profile on the device. */
export const PROFILE_KEY = 'kt_user_profile';
/** The shorter one that the shell pages share. */
export const SHARED_PROFILE_KEY = 'kt_user_profile_v1';
/** The driver's picture as a data URL. */
export const PHOTO_KEY = 'kt_profile_avatar';
/** What the driver is called. */
export const NAME_KEY = 'kt_profile_name';

/** The driver's profile as the backend keeps it; any field may be missing. */
export interface DriverProfile {
  firstName?: string;
  lastName?: string;
  displayName?: string;
  email?: string;
  /** The driver's motto. */
  bio?: string;
  /** Picture as a data URL. */
  avatarBase64?: string;
  avatarUrl?: string;
  vehicleYear?: string | number;
  vehicleMake?: string;
  vehicleModel?: string;
  vehicleColor?: string;
  signedUp?: boolean;
  /** Time in ms. */
  signedUpAt?: number | null;
  /** The phone's driver has proved the address. */
  signedIn?: boolean;
  /** Until another sign-in: by a new password the phone lost its account. */
  wasSignedIn?: boolean;
  [other: string]: unknown;
}

const EMAIL = /^[^@\s,;]+@[^@\s.,;]+(\.[^@\s.,;]+)+$/;
export const isEmail = (text: string): boolean => EMAIL.test(text);

const firstNameOf = (profile: DriverProfile) => String(profile.firstName || '').trim().split(' ')[0]!.toLowerCase();

/**
 * Whether a phone's driver is somebody else than the one who now says who they are. Their first names tell, since people
 * correct and change addresses; the address does where a name is missing or where the phone's driver has proved theirs.
 */
export function isOtherDriver(known: DriverProfile, now: DriverProfile): boolean {
  const address = String(known.email || '').trim().toLowerCase();
  const hasAddress = isEmail(address);
  if (hasAddress && (known.signedIn || address === now.email?.toLowerCase())) return address !== now.email?.toLowerCase();
  if (!hasAddress && known.signedUp !== true) return false;
  const [name, otherName] = [firstNameOf(known), firstNameOf(now)];
  return name && otherName ? name !== otherName : hasAddress;
}

const pictureOf = (profile: DriverProfile) => profile.avatarUrl || profile.avatarBase64 || '';

/** The whole profile as the device keeps it. */
export function fullProfile(profile: DriverProfile) {
  return {
    firstName: profile.firstName || '',
    lastName: profile.lastName || '',
    displayName: profile.displayName || '',
    email: profile.email || '',
    bio: profile.bio || '',
    avatarBase64: profile.avatarBase64 || '',
    avatarUrl: profile.avatarUrl || '',
    avatar: pictureOf(profile),
    vehicleYear: profile.vehicleYear || '',
    vehicleMake: profile.vehicleMake || '',
    vehicleModel: profile.vehicleModel || '',
    vehicleColor: profile.vehicleColor || '',
    signedUp: profile.signedUp || false,
    signedUpAt: profile.signedUpAt || null,
    signedIn: profile.signedIn === true,
  };
}

/** The part of it that goes into the record shared by the shell pages, which holds more than the backend knows. */
export function sharedProfileFields(profile: DriverProfile) {
  return {
    displayName: profile.displayName || '',
    username: profile.displayName || '',
    email: profile.email || '',
    avatar: pictureOf(profile),
    bio: profile.bio || '',
    signedUp: profile.signedUp || false,
    // Changed or emptied on another phone, perhaps.
    ...(typeof profile.firstName === 'string' && { firstName: profile.firstName }),
    ...(typeof profile['phone'] === 'string' && { phone: profile['phone'] }),
  };
}

/** A whole profile made from the shared record, for phones that only have that one. */
export function profileFromShared(shared: { displayName?: string; email?: string; bio?: string; avatar?: string; signedUp?: boolean }) {
  const displayName = String(shared.displayName || '');
  return {
    firstName: displayName.split(' ')[0]!,
    lastName: '',
    displayName,
    email: shared.email || '',
    bio: shared.bio || '',
    avatarBase64: shared.avatar || '',
    signedUp: shared.signedUp || false,
  };
}
