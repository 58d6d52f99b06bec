import { HAZARD_KEYS } from '../../lib/hazards/kinds.ts';
import { REPORTED } from '../../lib/hazards/table.ts';
import { asksForTurn, farPlace, hasNoReport } from '../../lib/speech/spoken-meaning.ts';
import { askDriver } from '../question.ts';
import { toast } from '../shown.ts';
import type { Share } from '../request.ts';
import { app } from '../app.ts';
import { getEyeSettings } from './eye-settings.ts';
import { confirmLimit } from './limit-card.ts';
import { setMuted } from './mute.ts';
import { giveUpWay } from './navigate-to.ts';
import { lookForAnotherWay } from './offers.ts';
import { timeLeft } from './route-answers.ts';
import { hasScreens, openScreen, showScreen } from './screens.ts';
import { readDestination, writtenAddress } from './spoken-address.ts';

const NAMES_AFTER_MS = 300;
const HAZARD_SHOWN_MS = 8000;
const SUBMIT_AFTER_MS = 600;

/** What a command can do besides asking the rest of the app. */
export interface Doing extends Pick<Share, 'answer'> {
  /** Runs a step; a failure is told with the name of what failed. */
  safely(capability: string, step: () => void): void;
}

export interface Command {
  name: string;
  pattern: RegExp;
  /** It answers; all others only do something, which no question wants. */
  isAnswer?: true;
  /** False for a sentence that has the words and means something else. */
  isMeant?(said: string): boolean;
  run(doing: Doing, heard: string[]): void;
}

/** One of the first words, then one of the others. */
const words = (first: string, then: string) => new RegExp(`\\b(?:${first})\\s+(?:${then})\\b`, 'i');

/** The same, as people say it of things: "open the settings", "stop my route". */
const thing = (first: string, then: string) => words(first, `(?:(?:me|the|my)\\s+)*(?:${then})`);

/** Opens a screen, or tells that there is none. */
const screen = (name: string, called: string) => (doing: Doing) =>
  doing.safely(`screenShow:${name}`, () => openScreen(name) || doing.answer(`There is no ${called} here.`));

/** Calls a member of the app that opens something, or tells that there is none. */
const member = (name: 'musicCenterOpen' | 'contactsPageOpen' | 'msgCenterOpen', page: string, called: string) => (doing: Doing) =>
  doing.safely(name, () => {
    if (app()[name]) {
      app().closePanels?.();
      app()[name]!();
    } else if (!openScreen(page)) doing.answer(`${called} not available here.`);
  });

const transport = (mode: string) => (doing: Doing) => doing.safely(`transport:${mode}`, () => app().setTransportMode?.(mode));

const click = (selector: string) => {
  const element = document.querySelector<HTMLElement>(selector);
  element?.click();
  return element !== null;
};
const player = () => document.querySelector('audio');

function endRoute({ answer }: Doing): void {
  const wasActive = app().routeGet?.()?.active;
  const wasAsked = giveUpWay();
  app().navStopRoute?.();
  answer(wasActive || wasAsked ? 'Route ended.' : 'No route is active.');
}

/** What a driver may name after "report a …", and the type that is reported then. */
const HAZARDS = new Map(
  HAZARD_KEYS.flatMap((key) => REPORTED[key].command.map((word) => [word, REPORTED[key].onePageVoice?.type ?? key] as const)),
);
const SIGHTING = 'report|there(?:.?s| is) an?|i see|i see an?';

/** The first that matches wins, so the order is behaviour: some phrases go to another command than they seem to mean. */
export const COMMANDS: Command[] = [
  { name: 'open-search', pattern: words('open|show|go to', 'search|find|navigate|destination'), run: screen('search', 'search') },
  {
    name: 'other-way',
    isAnswer: true,
    pattern: /\b(?:find|get|show|give|take|want|need|try|look for|is there|are there)\b.*\b(?:faster|quicker|better|shorter|another|different|alternat\w+) (?:route|way)\b/i,
    run: () => void lookForAnotherWay(),
  },
  {
    name: 'search-query',
    pattern: /\b(?:search|find(?! out\b)|navigate to|take me (?:back )?to(?! (?:the )?map\b)|go to|directions to)\s+(.+)$/i,
    run(doing, [, said]) {
      const place = placeOf(said!);
      if (!place) return;
      if (REFERENCE.test(place)) return doing.answer(WHERE_TO);
      const { query, isNearest } = readDestination(writtenAddress(place));
      // Of the nearest there is none to choose.
      if (!hasScreens() || isNearest) return void app().eyeNavigateTo?.(place);
      doing.safely('search', () => {
        showScreen('search');
        setTimeout(() => app().searchQuery?.(query), NAMES_AFTER_MS);
      });
    },
  },
  {
    name: 'go-there',
    pattern: /\b(?:take me|go|drive|navigate|get me) there(?: instead| now)?\W*$/i,
    run: ({ answer }) => answer(WHERE_TO),
  },
  {
    name: 'way-to',
    isAnswer: true,
    pattern: /\bhow (?:do|can) (?:i|we) get to\s+(.{2,})$/i,
    // Only a question: the driver may be on another way already.
    run(_doing, [, said]) {
      const place = placeOf(said!);
      askDriver(`Should I start a route to ${place}?`, { yes: () => void app().eyeNavigateTo?.(place) });
    },
  },
  {
    name: 'go-home',
    pattern: words('go|take me|drive me|bring me|navigate', '(?:back )?home'),
    run(doing) {
      const home = app().store?.getHome?.();
      if (home?.lat || home?.address) return doing.safely('navigate-home', () => app().searchSelectPlace?.(home));
      if (!app().store && !hasScreens()) return void app().eyeNavigateTo?.('home');
      doing.answer(NO_HOME);
      toast('No home set — add in Saved Places');
    },
  },
  {
    name: 'start-navigation',
    pattern: thing('start|begin|launch', 'nav|navigation|drive|driving|route'),
    run: (doing) => doing.safely('startNavigation', () => click('[data-action="route-start"]') || toast('Set a destination first')),
  },
  {
    name: 'stop-navigation',
    pattern: thing('stop|end|cancel|turn off', 'nav|navigation|navigating|drive|driving|route'),
    run: (doing) => doing.safely('stopNavigation', () => endRoute(doing)),
  },
  { name: 'recenter-map', pattern: /\bre-?center\b|^\W*center\b|\bcenter (?:the |my |on )?(?:map|view|me|it)\b/i, run: (doing) => doing.safely('recenter', () => app().mapRecenter?.()) },
  {
    name: 'transport-car',
    pattern: /\b(?:(?:switch|change|use|set)\s+(?:to\s+)?(?:car|driving|drive|vehicle)|car mode)\b/i,
    run: transport('car'),
  },
  {
    name: 'transport-bike',
    pattern: /\b(?:(?:switch|change|use|set)\s+(?:to\s+)?(?:bike|biking|bicycle|cycling|cycle)|bike mode)\b/i,
    run: transport('bike'),
  },
  {
    name: 'transport-walk',
    pattern: /\b(?:(?:switch|change|use|set)\s+(?:to\s+)?(?:walk|walking|pedestrian|foot)|walk(?:ing)? mode)\b/i,
    run: transport('walk'),
  },
  { name: 'open-music', pattern: thing('open|show|launch', 'music|music center|player'), run: member('musicCenterOpen', 'music', 'Music is') },
  {
    name: 'play-music',
    pattern: /\b(?:(?:play|resume|start)\s+\w+|turn (?:on (?:the |my )?music|(?:the |my )?music on))\b/i,
    run: (doing, [said]) =>
      doing.safely('music:play', () => {
        if (player()) void player()!.play();
        // Other things are started, too.
        else if (app().musicPlay && !/^start/i.test(said!)) app().musicPlay!();
        else toast('Open Music Center to select a track');
      }),
  },
  {
    name: 'pause-music',
    // A stop sign is something to see, and one stops at a gas station.
    pattern: /\b(?:pause|stop)\s+(?!(?:signs?|lights?|at|by|for|here|in|near|on|somewhere|soon|there)\b)\w+|\bmute (?:the |my |this )?(?:music|song|radio)\b|\bturn (?:off (?:the |my )?music|(?:the |my )?music off)\b/i,
    run: (doing) =>
      doing.safely('music:pause', () => {
        if (player()) player()!.pause();
        else app().musicPause?.();
        app().audioFocus?.releaseFocus('music');
      }),
  },
  {
    name: 'cancel-something',
    pattern: /^\W*(?:(?:no|oh|wait|actually)\W+)*(?:cancel|stop|end)(?:\W+(?:it|that|this))?\W*$/i,
    isMeant: () => Boolean(app().routeGet?.()?.active),
    run: (doing) => askDriver('Should I end the route?', { yes: () => endRoute(doing) }),
  },
  {
    name: 'next-track',
    // Any other next thing is one on the road.
    pattern: /\b(?:next|skip)\b(?=\s+(?:track|song|this|it)\b|\W*$)/i,
    run: (doing) => doing.safely('music:next', () => (app().musicNext ? app().musicNext!() : click('#kt-music-next'))),
  },
  {
    name: 'prev-track',
    pattern: /\b(?:prev|previous|back)\b(?=\s+(?:a |one )?(?:track|song|one)\b|\W*$)/i,
    run: (doing) => doing.safely('music:prev', () => (app().musicPrev ? app().musicPrev!() : click('#kt-music-prev'))),
  },
  {
    name: 'play-playlist',
    pattern: /\b(?:play|start|open)\s+playlist\s+(\w+)/i,
    run: (doing, [, playlist]) =>
      doing.safely('music:playlist', () => {
        const { musicPlayPlaylist } = app();
        if (!musicPlayPlaylist) return doing.answer('Playlists are not available here.');
        void Promise.resolve(musicPlayPlaylist(playlist!)).then((isPlaying) =>
          doing.answer(isPlaying === false ? `There is no playlist ${playlist} to play.` : `Playing playlist ${playlist}`),
        );
      }),
  },
  { name: 'open-contacts', pattern: words('open|show|view', 'contacts|contact list|people'), run: member('contactsPageOpen', 'contacts', 'Contacts are') },
  {
    name: 'read-trusted',
    isAnswer: true,
    pattern: words('read|list|show|who are', '(?:(?:my|trusted|emergency)\\s+)*contacts?'),
    run(doing) {
      const names = (app().getTrustedContacts?.() ?? []).map(({ name }) => name).join(', ');
      doing.answer(names ? `Your trusted contacts are: ${names}` : 'You have no trusted contacts set yet.');
      if (names) toast(`Trusted: ${names}`);
    },
  },
  {
    name: 'open-messaging',
    pattern: thing('open|launch|show', 'messaging|message center|messages|inbox'),
    run: member('msgCenterOpen', 'messages', 'Messages are'),
  },
  { name: 'open-profile', pattern: thing('open|show', 'profile|account|my profile'), run: screen('profile', 'profile') },
  { name: 'open-settings', pattern: thing('open|show', 'settings|menu|preferences'), run: screen('settings', 'settings page') },
  {
    name: 'greeting',
    isAnswer: true,
    // Whoever goes on after it wants something.
    pattern: /^\W*(?:(?:hello|hi|hey|good (?:morning|evening|afternoon|night)|wake up|(?:are )?you (?:there|listening)|(?:can|do|did) you hear me|there|again)\b\W*)+(?:how are you\W*)?$/i,
    run(doing, [said]) {
      if (app()._greetedThisSession) return void (/\byou\b/i.test(said!) && doing.answer("I'm here."));
      app()._greetedThisSession = true;
      const { active, destination } = app().routeGet?.() ?? {};
      const where = destination?.name || app().currentDestination;
      const state = active && destination ? `Still navigating to ${where || 'your destination'}.` : 'Ready when you are.';
      doing.answer(`${app().pilotGreeting?.()} ${state}`);
    },
  },
  {
    name: 'guide-on',
    pattern: /\b(?:(?:enable|turn on|start|activate)\s+(?:the\s+)?guide|guide\s+on)\b/i,
    run(doing) {
      doing.safely('guideEnable', () => app().guideEnable?.());
      doing.answer(
        app().guideEnable ? 'Korvel Guide is now active. I will point out landmarks and areas along your route.' : NO_GUIDE,
      );
    },
  },
  {
    name: 'guide-off',
    pattern: /\b(?:(?:disable|turn off|stop|deactivate)\s+(?:the\s+)?guide|guide\s+off)\b/i,
    run(doing) {
      doing.safely('guideDisable', () => app().guideDisable?.());
      doing.answer(app().guideDisable ? 'Korvel Guide is off.' : NO_GUIDE);
    },
  },
  {
    name: 'capabilities',
    isAnswer: true,
    // What it can see is a question about the road.
    pattern: /\b(?:what can (?:you|i)(?!\s+see)|show commands?|commands?|capabilities|what do you (?:know|do))\b/i,
    run(doing) {
      app().eyeWhatCanIDo?.();
      const all = app().eyeCapabilityCoreV1?.capabilitiesText();
      if (all) doing.answer(all);
    },
  },
  {
    name: 'open-help',
    pattern: words('open|show|i need', 'help|help center|instructions|how'),
    run(doing, [said]) {
      doing.safely('screenShow:help', () => {
        if (openScreen('help')) return;
        // Where nobody can read up on it, this is a call for help.
        if (/need\s+help/i.test(said!) && app().sosTrigger) void app().sosTrigger!();
        else doing.answer('There is no help page here. Ask me what I can do.');
      });
    },
  },
  { name: 'open-ar', pattern: words('open|start|launch|switch to', 'ar|ar drive|camera'), run: screen('ar', 'camera view') },
  { name: 'open-opendrive', pattern: words('open|start|launch', 'open drive|free drive|explore'), run: screen('opendrive', 'Open Drive') },
  {
    name: 'open-saved-places',
    pattern: words('open|show|manage', 'saved places|my places|saved locations|addresses'),
    run: (doing) =>
      doing.safely('savedPlaces', () => {
        openScreen('profile');
        setTimeout(() => click('[data-action="profile-edit"]'), NAMES_AFTER_MS);
      }),
  },
  {
    name: 'open-sync',
    pattern: words('open|show|launch', 'sync|account sync|sync center|connected apps'),
    run: (doing) => doing.safely('openSyncCenter', () => app().openSyncCenter?.() || openScreen('settings')),
  },
  {
    name: 'report-hazard',
    isMeant: (said) => !hasNoReport(said),
    pattern: words(SIGHTING, 'hazard|accident|pothole|debris|object|danger|crash'),
    run: (doing) =>
      doing.safely('hazardOpen', () => {
        doing.answer(app().hazardOpen ? 'Opening hazard report. Please confirm before submitting.' : NO_REPORTS);
        app().hazardOpen?.();
      }),
  },
  { name: 'open-map', pattern: thing('(?:go|take me) (?:back )?to|open|show|return to', 'map|navigation view|map view'), run: screen('map', 'map') },
  {
    name: 'sos',
    isAnswer: true,
    // Nobody is in danger who wants help with the music.
    pattern: /\b(?:sos|emergency(?! (?:room|exit|lane|brake|vehicle|light)s?\b)|call 911|help me(?!.*\b(?:music|song|radio|volume|map|route|settings|park|parking)\b)|i need help|mayday)\b/i,
    run(doing) {
      app().eyeWaveform?.setStatus('emergency');
      doing.safely('sosTrigger', () => void app().sosTrigger?.());
    },
  },
  {
    name: 'eta-query',
    isAnswer: true,
    isMeant: (said) => isOnTheWay(farPlace(said)) && !asksForTurn(said),
    // How long it has been, or a red light lasts, is something else.
    pattern: /\b(?:eta|how long(?! (?:ago|have \w+ (?:been|driven|come|gone)|has|did|was|were|is (?:this|that|the (?!drive|ride|trip|way|route)))\b)|time remaining|how many minutes|when do i arrive|arrival time)\b/i,
    run(doing) {
      const answer = timeLeft();
      doing.answer(answer);
      toast(answer.slice(0, 60));
    },
  },
  {
    name: 'mute-voice',
    pattern: /\b(?:mute|quiet|silence|stop talking|stop speaking|turn off (?:the |your )?voice|shut up|talk(?:ing)? too much)\b/i,
    run(doing) {
      doing.answer('Voice muted. Say unmute to restore.');
      setMuted(true);
      toast('🔇 Korvel Eye voice muted');
    },
  },
  {
    name: 'unmute-voice',
    pattern: /\b(?:unmute|speak again|restore voice|turn (?:voice|sound) back on)\b/i,
    run(doing) {
      setMuted(false);
      doing.answer("I'm back. How can I help?");
      toast('🔊 Korvel Eye voice restored');
    },
  },
  {
    name: 'report-typed',
    isMeant: (said) => !hasNoReport(said),
    pattern: new RegExp(`\\b(?:${SIGHTING}|warning|heads up)\\s+(${[...HAZARDS.keys()].join('|')})\\b`, 'i'),
    run(doing, [, heard]) {
      const word = heard!.toLowerCase();
      const settings = getEyeSettings();
      app().eyeWaveform?.setStatus('hazard');
      setTimeout(() => app().eyeWaveform?.setStatus('idle'), HAZARD_SHOWN_MS);
      if (settings.hazard === false) return doing.answer('Hazard detection is disabled in settings.');
      if (!app().hazardOpen) return doing.answer(NO_REPORTS);
      doing.answer(`${word} detected. Capturing evidence and preparing report.`);
      doing.safely('hazardOpen', () => {
        app().hazardOpen!();
        const submit = () => app().hazardSubmitFromVoice?.(HAZARDS.get(word) ?? 'hazard');
        if (!settings.confirm) setTimeout(submit, SUBMIT_AFTER_MS);
      });
    },
  },
  {
    name: 'speed-limit-correction',
    isAnswer: true,
    pattern:
      /\b(?:correct speed (?:limit )?to|speed limit is|the limit is|the (?:speed )?limit here is|(?:that |the )?sign says|(?:it )?should be)\s+(\d{1,3})\b(?! ?(?:min|hour|second|mile(?!s? (?:per|an) )|dollar|degree|percent|o'clock|a\.?m\b|p\.?m\b|%))/i,
    run(doing, [transcript, heard]) {
      const mph = Number(heard);
      if (mph < 5 || mph > 90) return doing.answer('That does not look like a valid speed limit.');
      confirmLimit(mph, transcript!, doing.answer);
    },
  },
  {
    name: 'navigate-freeform',
    pattern: /\b(?:take me to|navigate to|route to|directions to|go to|drive (?:me )?to|get me to)\s+(.{2,})$/i,
    run(_doing, [, said]) {
      const destination = placeOf(said!);
      if (destination.length >= 2) void app().eyeNavigateTo?.(destination);
    },
  },
];

/** Whoever asks of another place isn't told of this one. */
const isOnTheWay = (place: string | null) => !place || Boolean(app().routeGet?.()?.destination?.name?.toLowerCase().includes(place));

const WHERE_TO = 'Tell me where you want to go.';
const NO_HOME = 'No home address saved yet. Add one in Saved Places.';
const NO_GUIDE = 'Korvel Guide is not available here.';
const NO_REPORTS = 'Hazard reports are not available here.';

/** "The other one" is a place only for who knows what was talked of. */
const REFERENCE = /^(?:the|an?|my|(?:(?:the|that|this) )?(?:(?:next|other|first|second|last|previous) )?(?:one|it|that|this|there)(?: instead)?)$/i;

/** Recognisers end a sentence with a full stop, and drivers ask to find "me" something, or search "for" it. */
const placeOf = (said: string) => said.trim().replace(/[.!?]+$/, '').replace(/^(?:for|me)\s+/i, '').trim();
