/*
 * Puts fixed demo figures into the shared state and then writes the same figures into the elements
 * of the wallet.
 */
import { byId } from '../../browser/dom.ts';
import { grouped } from '../../lib/figures.ts';
import { state } from './state.ts';

const ADDRESS = 'KoRv3Lr00mDem0Wa11etAddre55N0tRea1x7Qz';
const BALANCE = 15420;
const USD = 0.0001;

/** Connects nothing: it shows what a connected wallet looks like. */
export function connectWallet(): void {
  state.wallet = { connected: true, address: ADDRESS, balance: BALANCE };
  // 15420 × 0.0001 is 1.542, shown as "≈ $1.54 USD"; the address shrinks to "KoRv...x7Qz".
  const texts = {
    'wallet-balance': grouped(BALANCE),
    'wallet-usd': `≈ $${(BALANCE * USD).toFixed(2)} USD`,
    'wallet-address': `${ADDRESS.slice(0, 4)}...${ADDRESS.slice(-4)}`,
    'wallet-status': 'Verified',
  };
  // All four ids must be on the page, or the assignment throws.
  for (const [id, text] of Object.entries(texts)) byId(id)!.textContent = text;
  byId('wallet-status')!.classList.add('good');
}
