/*
 * Keeps a calendar in the device's storage and draws it as a month grid and a short list of what
 * comes next. Storage is the only state: `show` reads it afresh, leaves out other people's entries
 * and renders both parts. It runs at the start, through `whenBack` and after each saved entry.
 * Dates are zero-padded texts with the year first, so comparing them as text compares them in
 * time.
 */
import { html, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { deviceStore } from '../../browser/storage.ts';
import { whenBack } from '../../browser/page/when-back.ts';
import { localDate } from '../../lib/figures.ts';
import { showToast } from '../../ui/toast.ts';
import { findOnDevice } from '../session.ts';

interface CalendarItem {
  title: string;
  type: string;
  /** Local, as yyyy-mm-dd. */
  date: string;
  /** As hh:mm, or empty. */
  time: string;
  /** Only they see it. What was added without a sign-in is the next person's who signs in. */
  userId?: string;
}

const KEY = 'kr_calendar_items_v1';
const MOST_UPCOMING = 5;
const ICONS = { birthday: '🎂', session: '🎙️', appointment: '📅' };

/**
 * Uses the local parts because `toISOString` gives the UTC day, which can be yesterday's or
 * tomorrow's near midnight. Months count from 0, so March is 2, plus 1, padded to '03'.
 */
const dateText = (date: Date) => [date.getFullYear(), date.getMonth() + 1, date.getDate()].map((part) => String(part).padStart(2, '0')).join('-');

function readItems(): CalendarItem[] {
  const items = deviceStore.readJson<CalendarItem[]>(KEY);
  // Anything but an array counts as empty, and entries without a text for a date are dropped,
  // since sorting and comparing rely on it.
  const dated = Array.isArray(items) ? items.filter((item) => typeof item?.date === 'string') : [];
  const userId = findOnDevice('vaultUser');
  // The order matters: an entry's own `userId` is spread last and wins, so only entries without
  // one get the signed-in person's.
  return userId ? dated.map((item) => ({ userId, ...item })) : dated;
}

/** The month, what is coming up, and a form to add to it. All of it stays on this device. */
export function installCalendar(): void {
  const tile = byId('calendar')!;
  const form = byId<HTMLFormElement>('eventForm')!;
  // Entries of nobody would otherwise be the next person's, too.
  const items = readItems();
  if (items.length > 0) deviceStore.writeJson(KEY, items);
  show();
  whenBack(show);
  byId('addEvent')!.addEventListener('click', () => tile.classList.toggle('open'));
  form.addEventListener('submit', (event) => {
    event.preventDefault();
    const valueOf = (id: string) => byId<HTMLInputElement>(id)!.value.trim();
    // Looked up at each submit, as the sign-in may have changed since the page was opened. When it
    // is empty the entry gets no `userId` key at all, which lets `readItems` fill one in later.
    const userId = findOnDevice('vaultUser');
    const item: CalendarItem = {
      title: valueOf('eventName'),
      type: valueOf('eventType'),
      date: valueOf('eventDate'),
      time: valueOf('eventTime'),
      ...(userId && { userId }),
    };
    if (!item.title || !item.date) return;
    // Reads the list again so that entries saved meanwhile in another tab survive. It holds
    // everybody's entries; writing back only the visible ones would delete the others'. After a
    // failed write the form keeps its contents for another try.
    if (!deviceStore.writeJson(KEY, [...readItems(), item])) return showToast('Not saved: this device is out of storage.', { isWarning: true });
    form.reset();
    tile.classList.remove('open');
    show();
  });
}

function show(): void {
  const today = new Date();
  // An entry without a time sorts before the timed ones of its day, because a bare date is the
  // beginning of their texts.
  const timeOf = ({ date, time }: CalendarItem) => `${date}${time || ''}`;
  const viewer = findOnDevice('vaultUser');
  const isSeen = ({ userId }: CalendarItem) => !userId || userId === viewer;
  const items = readItems().filter(isSeen).sort((a, b) => (timeOf(a) < timeOf(b) ? -1 : 1));
  byId('monthTitle')!.textContent = localDate(today, { month: 'long', year: 'numeric' });
  render(monthHtml(today, new Set(items.map(({ date }) => date))), byId('calGrid')!);
  // Only dates are compared, so an entry of today stays listed after its time has passed.
  const upcoming = items.filter(({ date }) => date >= dateText(today)).slice(0, MOST_UPCOMING);
  const clear = eventHtml('✓', 'Clear', 'No events, appointments, birthdays, or sessions stored.');
  const rows = upcoming.map(({ title, type, date, time }) => eventHtml(iconOf(type), title, [type, date, time].filter(Boolean).join(' · ')));
  render(rows.length > 0 ? rows : clear, byId('eventItems')!);
}

function monthHtml(today: Date, busy: Set<string>) {
  const [year, month] = [today.getFullYear(), today.getMonth()];
  // The weeks start on Sunday, which is 0, so this is also the number of blank cells before the
  // 1st: 3 when it falls on a Wednesday.
  const before = new Date(year, month, 1).getDay();
  // Day 0 of the following month is the last day of this one, so its date is the month's length.
  // In December, month 12 rolls over into January.
  const days = Array.from({ length: new Date(year, month + 1, 0).getDate() }, (_, index) => new Date(year, month, index + 1));
  const marks = (day: string) => `${day === dateText(today) ? 'today' : ''} ${busy.has(day) ? 'hasItem' : ''}`;
  return html`
    ${[...'SMTWTFS'].map((name) => html`<span class="day head">${name}</span>`)}
    ${Array.from({ length: before }, () => html`<span class="filler"></span>`)}
    ${days.map((day) => html`<span class="day ${marks(dateText(day))}">${day.getDate()}</span>`)}
  `;
}

function iconOf(type: string): string {
  // A word anywhere in the type is enough, in any case: 'Work Session' gets the microphone. With
  // several matches, the first in `ICONS` wins.
  const found = Object.entries(ICONS).find(([word]) => String(type).toLowerCase().includes(word));
  return found?.[1] ?? '📌';
}

const eventHtml = (icon: string, title: string, line: string) => html`
  <div class="eventItem"><i>${icon}</i><span><b>${title}</b><small>${line}</small></span></div>
`;
