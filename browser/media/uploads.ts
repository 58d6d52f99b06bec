import { getDeviceId } from '../records/device-id.ts';
import { inWords } from '../requests.ts';

/** What a weak mobile network still takes, in bytes a ms, and how long the service may think about it. */
const SLOWEST_UPLOAD = 50;
const ANSWERS_WITHIN_MS = 30_000;

interface PostReply {
  ok?: boolean;
  detail?: string;
  error?: string;
  hazardId?: string;
}

/**
 * Sends what may hold photos and videos: the larger it is, the longer it may take. When it isn't taken, the error says
 * why as the service put it, and its cause is the service's code.
 */
export async function postReport(path: string, report: object): Promise<PostReply> {
  const body = JSON.stringify(report);
  const response = await fetch(`/api/korvel-tambo/${path}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', 'X-Device-Id': getDeviceId() },
    body,
    signal: AbortSignal.timeout(ANSWERS_WITHIN_MS + body.length / SLOWEST_UPLOAD),
  }).catch((error: unknown) => {
    throw inWords(error);
  });
  const reply = (await response.json().catch(() => null)) as PostReply | null;
  if (!response.ok || reply?.ok !== true) throw new Error(reply?.detail || reply?.error || `http_${response.status}`, { cause: reply?.error });
  return reply;
}
