import { askJson } from '../browser/requests.ts';
import type { DriverStats } from './achievements.ts';

export const askStats = (deviceId: string) =>
  askJson<{ ok?: boolean; stats?: DriverStats }>(`/api/korvel-tambo/stats?deviceId=${encodeURIComponent(deviceId)}`);

/** Where a balance of the driver is. Today begins at midnight where the driver is, which the backend can't know. */
export const balanceAddress = (tokens: 'tokens' | 'road-tokens', deviceId: string) =>
  `/api/korvel-tambo/${tokens}/balance?${new URLSearchParams({ deviceId, today: String(new Date().setHours(0, 0, 0, 0)) })}`;
