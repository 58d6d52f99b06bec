import { deviceStore } from '../../browser/storage.ts';
import { PROFILE_KEY } from '../../lib/driver-profile.ts';
import { app } from '../app.ts';
import { shownScreen } from './capabilities.ts';
import { storedPilotName } from './pilot.ts';
import { nextTurn } from './route-answers.ts';

interface Profile {
  displayName?: string;
  firstName?: string;
  name?: string;
}

/** The driver's name as their profile has it. */
export function profileName(): string {
  const profile = deviceStore.readJson<Profile>(PROFILE_KEY);
  return profile?.displayName || profile?.firstName || profile?.name || storedPilotName() || '';
}

/** What needs no service to be answered; empty for everything else. Parts of words count, so the order does. */
export function localAnswer(asked: string): string {
  const has = (...texts: string[]) => texts.some((text) => asked.includes(text));
  if (/what.*(?:my|your).*name/.test(asked) || has('who am i', 'call me')) {
    const name = profileName();
    return name ? `Your name is ${name}.` : 'I do not have your name yet. You can set it in your profile.';
  }
  if (has('what screen', 'where am i', 'which page', 'which screen')) return `You are on the ${shownScreen() ?? 'map'} screen.`;
  if (has('speed limit', 'the limit')) {
    const limit = app().currentRoadSpeedLimit;
    return limit ? `The speed limit here is ${limit} miles per hour.` : "I don't know the speed limit here.";
  }
  // Whether it is too fast is for whoever knows the limit, too.
  if (has('how fast', 'my speed', 'speed') && !has('speeding')) {
    const mph = app().currentSpeedMph ?? 0;
    return mph > 0 ? `You are going ${Math.round(mph)} miles per hour.` : 'You are not moving right now.';
  }
  if (has('next turn', 'next maneuver') || /where.*turn/.test(asked)) return nextTurn();
  if (has('route', 'navigat', 'destination') && has('active', 'going', 'on')) {
    const route = app().routeGet?.();
    const name = route?.active && route.destination && (route.destination.name || app().currentDestination);
    return name ? `Navigating to ${name}.` : 'No active route right now.';
  }
  // Without a store of its own the page doesn't know.
  if (app().store && has('home') && has('where', 'address')) {
    const home = app().store!.getPlaces?.().find(({ name }) => name?.toLowerCase().includes('home'));
    return home ? `Home is saved as ${home.address || home.name}.` : 'No home address saved yet.';
  }
  return '';
}
