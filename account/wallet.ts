/*
 * Fills the wallet page with two balances, one asked for as 'tokens' and one as 'road-tokens', at
 * the start and again whenever whenBack calls. The requests run one after the other through ask,
 * and show writes the texts by element id. Which balances have been shown is kept in known, so a
 * later load that fails leaves their figures standing instead of a 0.
 */
import { byId } from '../browser/dom.ts';
import { findDeviceId } from '../browser/records/device-id.ts';
import { learnSignedOut } from '../browser/sign-in/learn-signed-out.ts';
import { isSignedOut, SIGNED_OUT } from '../browser/sign-in/signed-out.ts';
import { whenBack } from '../browser/page/when-back.ts';
import { grouped } from '../lib/figures.ts';
import { showToast } from '../ui/toast.ts';
import { askBalance } from './stats-service.ts';

const PATIENCE_MS = 15_000;

interface Balance {
  ok?: boolean;
  error?: string;
  balance?: number;
  todayEarned?: number;
  lifetimeEarned?: number;
}

/**
 * A null reply and a failed request both become an empty object, so the caller finds neither ok
 * nor error and needs no catch.
 */
const ask = (...[tokens, deviceId]: Parameters<typeof askBalance>): Promise<Balance> =>
  askBalance<Balance | null>(tokens, deviceId, PATIENCE_MS).then(
    (reply) => reply ?? {},
    () => ({}),
  );

/**
 * A missing or unreadable figure becomes NaN and then 0.
 */
const amount = (value: unknown) => grouped(Number(value) || 0, { maximumFractionDigits: 2 });

function show(texts: Record<string, string>): void {
  for (const [id, text] of Object.entries(texts)) byId(id)!.textContent = text;
}

const isUnlinked = (error?: string) => error === 'no_linked_account' || error === 'no_linked_wallet';

/** Shown already, and still the best that is known when the phone comes out of a pocket without a connection. */
const known = new Set<'zanto' | 'road'>();

async function loadBalances(): Promise<void> {
  const deviceId = findDeviceId('wallet');
  if (!deviceId) return show({ zantoBalance: '0', zantoStatus: 'Sign in to see your balance.', roadBalance: '0' });

  const zanto = await ask('tokens', deviceId);
  if (zanto.ok) {
    known.add('zanto');
    show({
      zantoBalance: amount(zanto.balance),
      zantoStatus: 'Linked to your Korvel ecosystem account.',
      zantoToday: `+${amount(zanto.todayEarned)}`,
      zantoLifetime: amount(zanto.lifetimeEarned),
    });
  } else if (isUnlinked(zanto.error) || !known.has('zanto')) {
    // An unlinked account is an answer, so it replaces even a balance shown before. Sign-out is
    // looked up only then, and a lookup that fails leaves the decision to isSignedOut.
    const isOut = isUnlinked(zanto.error) && ((await learnSignedOut().catch(() => false)) || isSignedOut());
    const unlinked = isOut ? SIGNED_OUT : 'No linked Korvel Room wallet yet.';
    const zantoStatus = isUnlinked(zanto.error) ? unlinked : 'Balance unavailable right now.';
    show({ zantoBalance: '0', zantoStatus });
  }
  const road = await ask('road-tokens', deviceId);
  if (road.ok) {
    known.add('road');
    show({ roadBalance: amount(road.balance), roadLifetime: amount(road.lifetimeEarned) });
  } else if (!known.has('road')) show({ roadBalance: '0' });
}

export function installWallet(): void {
  for (const button of document.querySelectorAll<HTMLElement>('[data-soon]')) {
    button.addEventListener('click', () => showToast(`${button.dataset['soon']} is coming soon.`, { ms: 2200 }));
  }
  void loadBalances();
  whenBack(() => void loadBalances());
}
