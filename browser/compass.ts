type Orientation = DeviceOrientationEvent & { webkitCompassHeading?: number };

export interface CompassReading {
  /** Degrees clockwise, from 0 to below 360. */
  heading: number;
  /** The degrees of some sensors count from wherever the phone pointed first. */
  isFromNorth: boolean;
  /** From the sensor that always knows north, which not every phone has. */
  isAbsolute: boolean;
}

const ABSOLUTE = 'deviceorientationabsolute';

/** Null for an event that tells no direction. */
function read({ type, absolute, alpha, webkitCompassHeading: north = -1 }: Orientation): CompassReading | null {
  const isAbsolute = type === ABSOLUTE;
  // iPhones count alpha from anywhere, and tell the way to north apart from it; below 0 when they don't know it.
  if (north >= 0) return { heading: north % 360, isFromNorth: true, isAbsolute };
  if (alpha === null || !Number.isFinite(alpha) || (isAbsolute && !absolute)) return null;
  return { heading: (360 - alpha) % 360, isFromNorth: absolute, isAbsolute };
}

const readers: Array<(reading: CompassReading) => void> = [];
let knowsNorth = false;

function onEvent(event: Orientation): void {
  const reading = read(event);
  // Many phones send both kinds, and only one of them counts from north.
  if (!reading || (knowsNorth && !reading.isFromNorth)) return;
  knowsNorth ||= reading.isFromNorth;
  for (const tell of readers) tell(reading);
}

function listen(): void {
  for (const name of [ABSOLUTE, 'deviceorientation'] as const) {
    window.removeEventListener(name, onEvent, true);
    window.addEventListener(name, onEvent, true);
  }
}

/** Tells which way the phone points, whenever it turns. */
export function watchCompass(tell: (reading: CompassReading) => void): void {
  readers.push(tell);
  listen();
}

/** Asks at the next tap, since iPhones refuse whoever asks without one. */
export const askAtTap = (ask: () => Promise<void>) => window.addEventListener('click', () => void ask(), { once: true, capture: true });

/** Asks the driver for the compass, which iPhones allow only in answer to a tap. Undefined where nobody has to be asked. */
export function compassRequest(): (() => Promise<void>) | undefined {
  const sensor = window.DeviceOrientationEvent as unknown as { requestPermission?: () => Promise<string> } | undefined;
  if (!sensor?.requestPermission) return undefined;
  return async () => {
    try {
      if ((await sensor.requestPermission!()) === 'granted') listen();
    } catch {
      // Without a compass the course of the fixes counts.
    }
  };
}
