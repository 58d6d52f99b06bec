import { type Fields, recordOf } from '../fields.ts';
import { renderKorvelEye } from './suspension-screen.ts';

const SUSPENDED = 'korvel_eye_suspended';

export const isNotice = ({ error }: Fields): boolean => error === SUSPENDED;

/** Any reply may say that the viewer is suspended, so every reply is read before its caller has it. */
export function installSuspensionGuard(): void {
  const send = window.fetch.bind(window);
  window.fetch = async (...request) => {
    const response = await send(...request);
    try {
      const reply = recordOf(await response.clone().json());
      if (isNotice(reply)) renderKorvelEye(reply);
    } catch {
      // No notice.
    }
    return response;
  };
}
