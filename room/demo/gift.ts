/*
 * Runs the gift sheet, from opening it to a sending that shows an alert and transfers nothing. The
 * typed amount lives in the input alone, and the quote and sendGift each read it afresh.
 */
import { byId } from '../../browser/dom.ts';
import { initialsOf } from './words.ts';

/** In hundredths of a percent. */
const PLATFORM_FEE_BPS = 750;
const LEAST = 5;

const amountInput = () => byId<HTMLInputElement>('gift-amount')!;
/**
 * Empty, unreadable and negative input all count as 0, and fractions are cut off: "12.9" gives 12.
 */
const amount = () => Math.max(0, Number.parseInt(amountInput().value, 10) || 0);

/** Without a name, the sheet shows whom it showed last. */
export function openGiftModal(_userId?: string, name?: string): void {
  byId('gift-modal')!.classList.add('active');
  if (name) {
    byId('gift-name')!.textContent = name;
    byId('gift-avatar')!.textContent = initialsOf(name);
  }
  updateGiftQuote();
}

function giftQuote(gross: number): { fee: number; net: number } {
  // Rounded down, but at least 1 on any gift: 100 gives 7.5, so the fee is 7 and the net 93; 10
  // gives 0.75, so the fee is 1 and the net 9.
  const fee = gross === 0 ? 0 : Math.max(1, Math.floor((gross * PLATFORM_FEE_BPS) / 10_000));
  return { fee, net: gross - fee };
}

export function updateGiftQuote(): void {
  const gross = amount();
  // The keys gross, fee and net complete the element ids, so they must agree with the markup.
  for (const [name, value] of Object.entries({ gross, ...giftQuote(gross) })) byId(`gift-${name}`)!.textContent = `${value} ZANTO`;
}

export function sendGift(): void {
  const gross = amount();
  if (gross < LEAST) return alert(`Minimum ${LEAST} ZANTO`);
  alert(`Gift of ${gross} ZANTO sent! (Demo mode — no real transaction)`);
  closeGiftModal();
}

export function closeGiftModal(): void {
  byId('gift-modal')!.classList.remove('active');
  amountInput().value = '';
}
