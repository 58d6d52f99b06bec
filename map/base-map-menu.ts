import './base-map-menu.css';
import { html, render } from 'lit-html';
import { byId } from '../browser/dom.ts';
import { whenReady } from '../browser/page/ready.ts';
import { askJson } from '../browser/requests.ts';
import { deviceStore } from '../browser/storage.ts';
import type { Layer } from '../ui/phone-back.ts';
import { allowedKind, BASE_MAPS, buttonTextOf, FREE, styleOf, type TokenReply, tokenOf } from './base-map.ts';
import { whenMapExists } from './page-map.ts';

const KEY = 'kt_map_layer_v104b';
const MENU = 'ktMapLayerMenuV104B';
const BUTTON = 'ktMapLayerBtnV104B';

export interface BaseMapState {
  /** The chosen kind. */
  active: string;
  /** The map vendor's token, empty until known. */
  token: string;
  hasMapbox: boolean;
}

/**
 * The map opens on the free base map and changes to a stored vendor map once the vendor's token is there. A change
 * takes away whatever others have drawn on the map; they draw it again when the new style has loaded.
 */
export function installBaseMapSwitcher(): void {
  const state = (window.KTMapLayerV104B ??= {
    active: deviceStore.readText(KEY) || FREE,
    token: '',
    hasMapbox: false,
  });

  const choose = (kind: string) => {
    state.active = kind;
    deviceStore.writeText(KEY, kind);
  };

  const refresh = () => {
    const button = byId(BUTTON);
    if (button) button.textContent = buttonTextOf(state.active);
    const menu = byId(MENU);
    if (menu) render(menuContent(state), menu);
  };

  const apply = (kind: string) => {
    const map = window.KTState?.map;
    if (!map) return;
    try {
      choose(allowedKind(kind, state.token));
      // Never a patch of the old style, so that everyone hears that a new one has loaded.
      map.setStyle(styleOf(state.active, state.token), { diff: false });
      refresh();
    } catch (error) {
      console.warn('[KT V104B] layer apply failed', error);
    }
  };

  const loadToken = async () => {
    const reply = await askJson<TokenReply>(`/api/korvel-tambo/mapbox-token?t=${Date.now()}`, { cache: 'no-store' }).catch(
      () => null,
    );
    state.token = tokenOf(reply);
    state.hasMapbox = state.token !== '';
    if (!state.hasMapbox && state.active !== FREE) choose(FREE);
    refresh();
  };

  const installMenu = () => {
    if (byId(BUTTON)) return;
    const button = document.createElement('button');
    button.id = BUTTON;
    const menu = document.createElement('div');
    menu.id = MENU;
    document.body.append(button, menu);

    button.addEventListener('click', toggleMenu);
    menu.addEventListener('click', (event) => {
      const kind = event.target instanceof Element && event.target.closest<HTMLElement>('[data-layer]')?.dataset['layer'];
      if (!kind) return;
      menu.classList.remove('active');
      window.ktApplyMapLayerV104B?.(kind);
    });
    document.addEventListener('click', ({ target }) => {
      if (target instanceof Node && !menu.contains(target) && !button.contains(target)) menu.classList.remove('active');
    });
    refresh();
  };

  window.ktMapStyleUrlV104B = (kind) => styleOf(kind, state.token);
  window.ktLayerLabelV104B = buttonTextOf;
  window.ktApplyMapLayerV104B = apply;
  window.ktInstallMapLayerUIV104B = installMenu;
  window.ktRefreshMapLayerButtonsV104B = refresh;
  window.ktLoadMapboxTokenV104B = loadToken;

  byId('ktLayersBtn')?.addEventListener('click', (event) => {
    window.ktInstallMapLayerUIV104B?.();
    toggleMenu(event);
  });
  whenReady(async () => {
    window.ktInstallMapLayerUIV104B?.();
    await window.ktLoadMapboxTokenV104B?.();
    whenMapExists(() => {
      if (state.active !== FREE && state.hasMapbox) window.ktApplyMapLayerV104B?.(state.active);
    });
  });
}

/** The page closes the menu on every other click, so this one must not travel on. */
function toggleMenu(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
  byId(MENU)?.classList.toggle('active');
}

export const baseMapMenu: Layer = {
  isOpen: () => byId(MENU)?.classList.contains('active') === true,
  close: () => byId(MENU)?.classList.remove('active'),
};

function menuContent({ active, hasMapbox }: BaseMapState) {
  return html`
    ${BASE_MAPS.map(
      ({ kind, menuText }) => html`
        <button data-layer=${kind} class=${kind === active ? 'active' : ''} ?disabled=${kind !== FREE && !hasMapbox}>${menuText}</button>
      `,
    )}
    <p class="kt-layer-note">Free map stays default. Mapbox only loads when selected.</p>
    ${hasMapbox ? '' : html`<p class="kt-layer-note">Mapbox maps aren't set up on this server.</p>`}
  `;
}
