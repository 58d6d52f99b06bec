import { askJson } from '../browser/requests.ts';
import type { DriverStats } from './achievements.ts';

export const askStats = (deviceId: string) =>
  askJson<{ ok?: boolean; stats?: DriverStats }>(`/api/korvel-tambo/stats?deviceId=${encodeURIComponent(deviceId)}`);
