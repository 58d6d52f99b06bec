/*
 * Turns vehicles into lit-html templates: an invitation for an empty garage, or a large card for
 * the active vehicle with smaller ones for the others. It keeps no state and saves nothing. Clicks
 * leave through `GarageActions`, and the caller has to draw again with new data. The figures come
 * from the helpers of `vehicle.ts`, where null stands for something unknown and is shown here as
 * dashes or left out.
 */
import './garage-view.css';
import { html, nothing, svg, type TemplateResult } from 'lit-html';
import car from 'lucide-static/icons/car.svg?raw';
import calendar from 'lucide-static/icons/calendar-clock.svg?raw';
import chart from 'lucide-static/icons/trending-up.svg?raw';
import fuel from 'lucide-static/icons/fuel.svg?raw';
import oil from 'lucide-static/icons/droplets.svg?raw';
import pencil from 'lucide-static/icons/pencil.svg?raw';
import shield from 'lucide-static/icons/shield-check.svg?raw';
import { emptyState } from '../../ui/empty-text.ts';
import { icon } from '../../ui/icon.ts';
import {
  computeHealth,
  fuelMood,
  type GarageVehicle,
  healthColor,
  healthLabel,
  knownNumber,
  type Mood,
  MOST_VEHICLES,
  milesToOilChange,
  oilMood,
  rangeOf,
  shownNumber,
  vehicleName,
  vehicleSub,
} from './vehicle.ts';

/**
 * What the buttons call. Vehicles are handed over whole, as the very objects that were drawn.
 */
export interface GarageActions {
  add: () => void;
  edit: (vehicle: GarageVehicle) => void;
  setActive: (vehicle: GarageVehicle) => void;
  changePhoto: (vehicle: GarageVehicle) => void;
  announce: (title: string) => void;
}

/**
 * Each tile passes its title to `announce`, so the wording here is also what the driver reads in
 * the message.
 */
const SOON = [
  ['Service History', 'View all records'],
  ['Appointments', 'Schedule service'],
  ['Expenses', 'Track costs'],
  ['Insurance & Registration', 'Manage reminders'],
] as const;

export const emptyGarage = ({ add }: GarageActions) =>
  emptyState(icon(car), 'No vehicles yet', 'Add your car so Korvel can track mileage, fuel, and service reminders for you.', {
    text: 'Add Your First Vehicle',
    go: add,
  });

export function fullGarage(vehicles: GarageVehicle[], active: GarageVehicle, actions: GarageActions): TemplateResult {
  // Compared by identity, so `active` must be an element of `vehicles`. A copy with the same id
  // would appear twice, in the large card and among the others.
  const others = vehicles.filter((vehicle) => vehicle !== active);
  // Counts the active vehicle too: with three in the garage, two are listed under a heading that
  // says 3.
  const count = vehicles.length;
  return html`
    ${heroCard(active, actions)}
    <button class="kt-button quiet" @click=${() => actions.edit(active)}>View Vehicle Details ›</button>
    ${others.length
      ? html`<section class="kt-section">
          <div class="kt-section-head"><h2>My Garage</h2><span>${count} / ${MOST_VEHICLES} Vehicles</span></div>
          ${others.map((vehicle) => otherCard(vehicle, actions))}
        </section>`
      : nothing}
    ${count < MOST_VEHICLES
      ? html`<button class="kt-add-vehicle" @click=${actions.add}><strong>Add Another Vehicle</strong>${count} of ${MOST_VEHICLES} vehicles</button>`
      : html`<p class="kt-garage-full">Garage full — ${MOST_VEHICLES} of ${MOST_VEHICLES} vehicles</p>`}
    <div class="kt-pairs kt-soon">
      ${SOON.map(
        ([title, line]) =>
          html`<button class="kt-tile" @click=${() => actions.announce(title)}><b class="kt-badge">SOON</b><strong>${title}</strong>${line}</button>`,
      )}
    </div>
  `;
}

function heroCard(vehicle: GarageVehicle, { changePhoto }: GarageActions): TemplateResult {
  const sub = vehicleSub(vehicle);
  // Worked out once, so that the color, the word and the ring of this card agree.
  const health = computeHealth(vehicle);
  return html`<section class="kt-card kt-hero">
    <button class="kt-hero-photo" aria-label="Change photo" @click=${() => changePhoto(vehicle)}>
      ${vehicle['photoBase64'] ? photo(vehicle) : html`<span class="kt-no-photo">${icon(car)}Add a photo</span>`}
      <b class="kt-badge">⭐ ACTIVE VEHICLE</b>
      <span class="kt-pencil">${icon(pencil)}</span>
      <span class="kt-hero-name"><strong>${vehicleName(vehicle)}</strong>${sub}</span>
    </button>
    <div class="kt-health">
      ${icon(shield)}
      <span>Vehicle Health<strong style="color: ${healthColor(health)}">${healthLabel(health)}</strong></span>
      <span class="kt-ring">${healthRingSVG(health)}<b>${percent(health)}</b></span>
    </div>
    <div class="kt-vehicle-stats">${stats(vehicle)}</div>
  </section>`;
}

/**
 * The alternative text is empty because the button around the picture already has a label of its
 * own.
 */
const photo = (vehicle: GarageVehicle) => html`<img src=${String(vehicle['photoBase64'])} alt="" />`;
/**
 * Zero is a known value and shows as "0%"; null alone gives the dashes.
 */
const percent = (value: number | null) => (value === null ? '--' : `${value}%`);
const fuelLevel = ({ currentFuelPercent }: GarageVehicle) => `${currentFuelPercent || '--'}%`;

function stats(vehicle: GarageVehicle): TemplateResult[] {
  const { tankSize, currentFuelPercent, averageMPG, odometer, nextOilChangeMileage } = vehicle;
  const level = knownNumber(currentFuelPercent);
  // A null range leaves the line under the fuel level empty.
  const range = rangeOf(knownNumber(tankSize), level, knownNumber(averageMPG));
  const left = milesToOilChange(vehicle);
  const oilLook = oilMood(left);
  // An overdue oil change has a negative distance. At 300 miles past due the tile shows 0, while
  // `oilMood` above gets the -300 and can tell it from a change that is due just now.
  const leftMiles = left === null ? null : Math.max(0, left);
  // Oil life is the same percentage as the vehicle health in the ring above it. The last two tiles
  // share one mood, since both depend on the miles left to the oil change.
  return [
    stat(fuel, 'Fuel', fuelLevel(vehicle), range === null ? '' : `${range} mi left`, fuelMood(level)),
    stat(chart, 'Mileage', shownNumber(odometer), 'Total'),
    stat(oil, 'Oil Life', percent(computeHealth(vehicle)), nextOilChangeMileage ? `Next ${shownNumber(nextOilChangeMileage)} mi` : '', oilLook),
    stat(calendar, 'Next Service', shownNumber(leftMiles), leftMiles === null ? '' : 'mi', oilLook),
  ];
}

/**
 * The mood becomes the CSS class of the value, so a new mood needs a style to match.
 */
const stat = (drawing: string, label: string, value: string, line: string, mood: Mood = 'plain') =>
  html`<div>
    ${icon(drawing)}<strong class=${mood}>${value}</strong><span>${line}</span>
    <small>${label}</small>
  </div>`;

/**
 * Offers the choice of this vehicle as the active one, which the large card has no need of. Its
 * health is just a colored figure, without the ring.
 */
function otherCard(vehicle: GarageVehicle, { setActive, edit, changePhoto }: GarageActions): TemplateResult {
  const health = computeHealth(vehicle);
  return html`<div class="kt-card kt-other-vehicle">
    <button class="kt-other-photo" aria-label="Change photo" @click=${() => changePhoto(vehicle)}>
      ${vehicle['photoBase64'] ? photo(vehicle) : icon(car)}
    </button>
    <div class="kt-list-body">
      <strong class="kt-list-name">${vehicleName(vehicle)}</strong>
      <span class="kt-list-meta">${vehicleSub(vehicle)}</span>
      <span class="kt-other-stats">
        ${icon(fuel)}${fuelLevel(vehicle)} <span style="color: ${healthColor(health)}">${icon(oil)}${percent(health)}</span>
      </span>
    </div>
    <button class="kt-button quiet" @click=${() => setActive(vehicle)}>Set Active</button>
    <button class="kt-button quiet" @click=${() => edit(vehicle)}>Edit</button>
  </div>`;
}

/**
 * In units of the 44 by 44 view box. With half of the stroke's width of 4 the ring reaches 20 from
 * its center at 22, which leaves a margin of 2 on each side.
 */
const RADIUS = 18;
/**
 * The circumference, about 113.1, is the dash length of a full ring.
 */
const AROUND = 2 * Math.PI * RADIUS;

/** A ring that fills clockwise from the top. */
export function healthRingSVG(health: number | null): TemplateResult {
  // `nothing` removes the dash attribute, which leaves an unbroken circle for the track. The `svg`
  // tag is needed because a circle made with `html` would not be an SVG element.
  const ring = (color: string, dashes: string | typeof nothing = nothing) =>
    svg`<circle cx="22" cy="22" r=${RADIUS} fill="none" stroke=${color} stroke-width="4" stroke-linecap="round" stroke-dasharray=${dashes} />`;
  // A circle's stroke begins at three o'clock, hence the quarter turn back. At a health of 50 the
  // dash is about 56.5 long, and the gap of 113.1 after it keeps a second dash from showing. For 0
  // the colored ring is left out, as its round caps would still paint a dot.
  return html`<svg width="46" height="46" viewBox="0 0 44 44" aria-hidden="true" style="transform: rotate(-90deg)">
    ${ring('rgba(255, 255, 255, 0.08)')}${health ? ring(healthColor(health), `${(health / 100) * AROUND} ${AROUND}`) : nothing}
  </svg>`;
}
