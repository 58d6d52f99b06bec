import './reroute-debug.css';
import { byId } from '../browser/dom.ts';

const ID = 'kt-reroute-debug';

/** A line on screen that tells what rerouting thinks, on pages opened with `ktDebug=1`. */
export function showRerouteDebug(status: string, metres: number | null, fetching: boolean): void {
  if (new URLSearchParams(location.search).get('ktDebug') !== '1') return;
  let line = byId(ID);
  if (!line) {
    line = document.createElement('div');
    line.id = ID;
    document.body.append(line);
  }
  const distance = metres !== null && Number.isFinite(metres) ? `${Math.round(metres)}m` : '--';
  line.textContent = `Reroute: ${status} • ${distance}${fetching ? ' • fetching' : ''}`;
}
