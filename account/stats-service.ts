import { askJson } from '../browser/requests.ts';
import type { DriverStats } from './achievements.ts';

export const askStats = (deviceId: string) =>
  askJson<{ ok?: boolean; stats?: DriverStats }>(`/api/korvel-tambo/stats?deviceId=${encodeURIComponent(deviceId)}`);

/** Today begins at midnight where the driver is, which the backend can't know. */
export const askBalance = <T>(tokens: 'tokens' | 'road-tokens', deviceId: string, timeoutMs?: number) =>
  askJson<T>(`/api/korvel-tambo/${tokens}/balance?deviceId=${encodeURIComponent(deviceId)}`, {
    headers: { 'X-Midnight': String(new Date().setHours(0, 0, 0, 0)) },
    timeoutMs,
  });
