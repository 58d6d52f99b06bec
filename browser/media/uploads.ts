import { fetchInTime, type InTime } from '../fetch-in-time.ts';
import { getDeviceId } from '../records/device-id.ts';
import { inWords } from '../requests.ts';

/** What a weak mobile network still takes, in bytes a ms, and how long the service may think about it. */
const SLOWEST_UPLOAD = 50;
const ANSWERS_WITHIN_MS = 30_000;

/** In letters: a video, or several photos. */
const LARGE = 1_000_000;

/** Sent again, it would be refused again. */
export const TOO_LARGE = 'too_large';

/** A service that is away, or has no time just now. One without room says no. */
const isLater = (status: number) => (status >= 500 && status !== 507) || status === 408 || status === 429;

export interface UploadReply {
  ok?: boolean;
  detail?: string;
  /** The service's code. */
  error?: string;
  hazardId?: string;
}

/** Why something wasn't taken, as the service put it. */
const reasonOf = ({ detail, error }: UploadReply) => detail || error || 'no reason';

const underWay = new Set<AbortController>();

/** The phone is about to get another identity, and what arrived under the one before would be nobody's. */
export function breakOffUploads(): void {
  for (const upload of underWay) upload.abort();
}

async function deliver(path: string, report: object, canWait = false): Promise<{ reply: UploadReply; isLater: boolean }> {
  const body = JSON.stringify(report);
  const upload = new AbortController();
  // The larger it is, the longer it may take.
  const timeoutMs = ANSWERS_WITHIN_MS + Math.ceil(body.length / SLOWEST_UPLOAD);
  underWay.add(upload);
  try {
    return await send(path, body, { timeoutMs, signal: upload.signal, turn: canWait && body.length > LARGE ? 'parcel' : 'usual' });
  } finally {
    underWay.delete(upload);
  }
}

async function send(path: string, body: string, until: InTime): Promise<{ reply: UploadReply; isLater: boolean }> {
  const response = await fetchInTime(`/api/korvel-tambo/${path}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', 'X-Device-Id': getDeviceId() },
    body,
    ...until,
  }).catch((error: unknown) => {
    throw inWords(error);
  });
  // A proxy before the service refuses what it finds too large with a page of its own.
  const refused = response.status === 413 ? { detail: 'it is too large for the way there', error: TOO_LARGE } : null;
  const told = (await response.json().catch(() => refused)) as UploadReply | null;
  const isTaken = response.ok && told?.ok === true;
  // It has broken off, or come from somebody's Wi-Fi: nobody has said no, and the service may have said yes.
  const isUnclear = response.ok && !told;
  return { reply: isTaken ? told : { error: `http_${response.status}`, ...told, ok: false }, isLater: isUnclear || isLater(response.status) };
}

/** Sends what may hold photos and videos. When it isn't taken, the error says why, and its cause is the service's code. */
export async function postReport(path: string, report: object): Promise<UploadReply> {
  const { reply } = await deliver(path, report);
  if (!reply.ok) throw new Error(reasonOf(reply), { cause: reply.error });
  return reply;
}

/** The same for what waits until it is heard: rejects only when it wasn't, and is worth another try. */
export async function tryReport(path: string, report: object): Promise<UploadReply & { reason?: string }> {
  const { reply, isLater } = await deliver(path, report, true);
  if (isLater) throw new Error(reasonOf(reply));
  return reply.ok ? reply : { ...reply, reason: reasonOf(reply) };
}
