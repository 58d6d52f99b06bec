import { byId } from '../../browser/dom.ts';

interface Engine {
  init(): void;
  execute(command: string): void;
}

const COMMANDS = {
  'btn-search': 'KT_UNIFIED_DESTINATION_CONTROLLER_V1',
  'btn-drive': 'KT_OPEN_DRIVE_ENGINE_V1',
  'btn-alerts': 'KT_REFRESH_RESTORE_FULL_PREMIUM_HUD_V1',
};

/** Wires the mock-up to an engine that a server may hold beside the page. Without one its buttons do nothing. */
export async function installTacticalHud(): Promise<void> {
  const core = new URL('KorvelTamboCore.js', location.href).href;
  const found = (await import(/* @vite-ignore */ core).catch(() => null)) as { KorvelTamboCore?: new () => Engine } | null;
  if (!found?.KorvelTamboCore) return console.warn('[Tactical HUD] no engine beside the page');
  const engine = new found.KorvelTamboCore();
  engine.init();
  for (const [id, command] of Object.entries(COMMANDS)) byId(id)!.addEventListener('click', () => engine.execute(command));
}
