/*
 * Finds which command a sentence means and carries it out. Entries of the table pair a hear, which
 * gives back the matched words or null, with a run that receives those words and acts through the
 * app's shared members, its screens or the Eye's messages. Most hears are built by small
 * factories, which join a pattern with a rule about which clauses count. Some also look at whether
 * a route is active, messages are being read or the voice is muted, so the same words can fall to
 * different commands. Where the words leave doubt about a drive, the run asks the driver first and
 * acts on the yes.
 */
import { kt2 } from '../../browser/kt2.ts';
import { trustedContacts } from '../../browser/phone-contacts.ts';
import { isCalled, isOverheard } from '../../browser/voice/hearing.ts';
import { HAZARD_KEYS } from '../../lib/hazards/kinds.ts';
import { REPORTED } from '../../lib/hazards/table.ts';
import { isCalledOff, readReply } from '../../lib/speech/answers.ts';
import { ENDS_DRIVE, endsDrive, givesUp } from '../../lib/speech/ending.ts';
import { type Phrases, phrases } from '../../lib/speech/phrases.ts';
import { type Clause, findWhole, placeOf, readSentence, type RouteWish, type Sentence } from '../../lib/speech/sentence.ts';
import { SCREENS } from '../../lib/speech/screens.ts';
import { isOnTheRoad } from '../../lib/speech/on-the-road.ts';
import { stopQuestion, wantsStop } from '../../lib/speech/stops.ts';
import { isBeingStopped } from '../../lib/speech/traffic-stop.ts';
import { readHelp } from '../../lib/speech/trouble.ts';
import { withoutWakeWords } from '../../lib/speech/wake-words.ts';
import { asksForWayLeft, asksHowFar } from '../../lib/speech/way-questions.ts';
import { askDriver } from '../question.ts';
import { toast } from '../shown.ts';
import type { Share } from '../request.ts';
import { getEyeSettings } from './eye-settings.ts';
import { confirmLimit } from './confirm-limit.ts';
import { setMuted } from './mute.ts';
import { aboutPlace, askWhereTo, findFor, giveUpWay, hasJustSetOut, leadTo, tellHowFar, tellOwnAddress } from './navigate-to.ts';
import { lookForAnotherWay } from './offers.ts';
import { timeLeft } from './route-answers.ts';
import { openScreen } from './screens.ts';
import { startSos } from './spoken-sos.ts';

/**
 * Time for the profile screen to appear before its edit button is clicked.
 */
const NAMES_AFTER_MS = 300;
/**
 * How long the waveform keeps its hazard look.
 */
const HAZARD_SHOWN_MS = 8000;
/**
 * Lets the hazard form open before the spoken report is submitted in it.
 */
const SUBMIT_AFTER_MS = 600;

/** What a command can do besides asking the rest of the app. */
export interface Doing extends Pick<Share, 'answer'> {
  /** Runs a step; a failure is told with the name of what failed. */
  safely(capability: string, step: () => void): void;
}

/**
 * An empty array from hear is still a hit, just one without words to pass on; only null is a miss.
 * Where a pattern matched, the array is its match: the whole text at index 0 and the captured
 * groups after it, which run takes apart by position. Adding a group to a pattern therefore shifts
 * what run receives.
 */
export interface Command {
  name: string;
  /** It leads to a place, which no other command's words are. */
  isWay?: true;
  /** It ends the drive, or leaves its map: "Should I …?" asks whoever may have said it to somebody else. */
  leaves?: string;
  /** What was heard of it, and what that names; null when the driver wants something else. */
  hear(sentence: Sentence, said: string): string[] | null;
  /**
   * Gets the array from hear and the same sentence, so a run may use the route that its hear has
   * checked for.
   */
  run(doing: Doing, heard: string[], sentence: Sentence): void;
}

/**
 * Takes the rule first and the pattern second, so that one rule can serve many patterns.
 */
const hearIn =
  (isMeant: (clause: Clause, isCompany: boolean) => boolean) =>
  (phrase: RegExp, idle?: Phrases): Command['hear'] =>
  ({ clauses, isCompany }) => {
    // Rule and pattern must hold for the same clause; a wish in one clause doesn't make a remark
    // in another one a command.
    for (const clause of clauses) {
      const heard = isMeant(clause, isCompany) && findWhole(clause.words, phrase, idle);
      if (heard) return heard;
    }
    return null;
  };

/** Something is to be done, which no question or remark wants. */
const wanted = hearIn(({ act, isWish }, isCompany) => !isCompany && (act === 'wants' || isWish));
/** The same, and nobody only has to or would like to. */
const ordered = hearIn(({ act }, isCompany) => !isCompany && act === 'wants');
/** Something is to be answered, however it is put. */
const asked = hearIn(({ act }) => act !== 'forbids');

/**
 * The object of an ending is optional but limited: "end", "end it" and "end my route" fit, while
 * "end the meeting" doesn't, because the patterns that use this are anchored at the end.
 */
const IT = '(?: (?:it|that|this|(?:the|my) (?:route|navigation)))?';
/** "We have to stop" wants a rest, and "stop" an end. */
const endsIt: Command['hear'] = (sentence, said) =>
  wanted(new RegExp(`^(?:wait )?(?:cancel|end)(?:,? (?:cancel|end))*${IT}$`, 'i'))(sentence, said) ??
  ordered(new RegExp(`^(?:wait )?stop(?:,? stop)*${IT}$`, 'i'))(sentence, said);

/**
 * Puts the end of the drive to the driver as a question. A reply that repeats the command counts
 * as yes, unless it begins with "no": "no, stop" goes to the ordinary reading of replies instead.
 */
function askToEnd(doing: Doing): void {
  askDriver('Should I end the route?', {
    yes: () => endRoute(doing),
    isFinal: true,
    // Whoever says it again means it.
    read: (said) => (!/^\W*no\b/i.test(said) && endsIt(readSentence(said), said) ? 'yes' : readReply(said)),
  });
}

/**
 * Anchored at both ends, so "no, not that one" fits, but "wrong way to the zoo" doesn't, as it
 * goes on to something else.
 */
const NOT_THERE = /^\W*(?:(?:no|wait|oh|korvel)\W+)*(?:not (?:that|this|there)(?: one| place)?|wrong (?:one|place|way))\W*$/i;

/** The way to a place is wanted, in such words. */
const leading =
  (begins: RegExp): Command['hear'] =>
  ({ route, clauses }) =>
    route?.isPlain && clauses.some(({ act, words }) => act === 'wants' && begins.test(words)) ? [] : null;

/** The same words mean a place that was named beside them: "We're going to the zoo, start the route". */
const unlessAbout =
  (hear: Command['hear'], isOther = (_route: RouteWish) => true): Command['hear'] =>
  (sentence, said) =>
    sentence.route && isOther(sentence.route) ? null : hear(sentence, said);

const BESIDE = phrases('{onward}* {beside} …');
/** Whoever talks to the Eye itself may tell of any place where it is: "a pothole by the library". */
const isThere = (rest: string) => isOnTheRoad(rest) || (isCalled() && BESIDE.test(rest));

/** Something on the road is told of. Whoever reports it may say more of it than where it is. */
const reported =
  (begins: string, things: string): Command['hear'] =>
  (sentence) => {
    // Clauses are tried in turn until one is a report; a clause that fails a test only passes the
    // turn to the next.
    const { clauses, help } = sentence;
    for (const clause of clauses) {
      const { act, words } = clause;
      // "There's an accident and somebody is trapped" is more than a report.
      if (help && clauses.some((other) => other !== clause && readHelp(other))) continue;
      // Sizes and judgements before the thing are skipped, so "there is a big pothole ahead"
      // captures "pothole". The pattern begins at the start of the clause, which is why cutting
      // off the length of the match leaves just " ahead" for the test of the place.
      const heard = new RegExp(`^(?:${begins}) (?:(?:big|huge|large|small|bad|terrible) )*(${things})\\b`, 'i').exec(words);
      if (!heard || act === 'asks' || act === 'forbids') continue;
      // "There's a cop behind me" is no news for others.
      if (/^report/i.test(words) || (isThere(words.slice(heard[0].length)) && !isBeingStopped(sentence))) return heard;
    }
    return null;
  };

/** One of the first words, then one of the others: "open settings", "start route". */
const thing = (first: string, then: string) => new RegExp(`\\b(?:${first}) (?:${then})\\b`, 'i');

/** A screen is wanted, by any of its names. */
const opens = (name: keyof typeof SCREENS, more = '') =>
  wanted(thing(`open|show|launch|view|see|${more && `${more}|`}(?:(?:go|switch|return)|(?:take|get|bring)(?: me)?) (?:back )?to|(?:bring|pull) up`, SCREENS[name]));

/** Opens a screen, or tells that there is none. */
const screen = (name: string, called: string) => (doing: Doing) =>
  doing.safely(`screenShow:${name}`, () => openScreen(name) || doing.answer(`There is no ${called} here.`));

/** Calls a member of the app that opens something, or tells that there is none. */
const member = (name: 'musicCenterOpen' | 'contactsPageOpen' | 'msgCenterOpen', page: string, called: string) => (doing: Doing) =>
  doing.safely(name, () => {
    // The app's own page is preferred, and open panels are closed before it appears. Without that
    // member the screen of the same purpose is tried, and the driver hears a refusal only when
    // there is none either.
    if (kt2()[name]) {
      kt2().closePanels?.();
      kt2()[name]!();
    } else if (!openScreen(page)) doing.answer(`${called} not available here.`);
  });

/**
 * The mode also goes into the name that is told when the step fails. On a page that can't change
 * the mode nothing happens.
 */
const transport = (mode: string) => (doing: Doing) => doing.safely(`transport:${mode}`, () => kt2().setTransportMode?.(mode));

/**
 * Tells whether the element was there, so a caller can put its refusal after "||".
 */
const click = (selector: string) => {
  const element = document.querySelector<HTMLElement>(selector);
  element?.click();
  return element !== null;
};
/**
 * Looked up on each use, since the element may come and go with the page.
 */
const player = () => document.querySelector('audio');

/**
 * An empty name falls through to currentDestination as well, because "||" is used and not "??".
 */
const destinationName = () => kt2().routeGet?.()?.destination?.name || kt2().currentDestination;

const nameOf = (route: RouteWish) => placeOf(route).toLowerCase();

/**
 * A wish to search goes to findFor, and one for a definite place to leadTo; both get the name in
 * lower case.
 */
const lead = (route: RouteWish) => (route.isSearch ? findFor : leadTo)(nameOf(route));

/**
 * Undefined stands for two cases, a page without a reader and a reader that failed, and is kept
 * apart from 0, which means that there was nothing new. With a count above 0 nothing is added
 * here.
 */
async function readMessages(answer: Doing['answer']): Promise<void> {
  const count = await window
    .KTEye?.readMessages?.()
    .catch(() => undefined);
  if (count === undefined) answer("I can't get to your messages right now.");
  else if (!count) answer('You have no new messages.');
}

/**
 * The search gets the first chance to start what it has. Only when it starts nothing is the route
 * looked at, so an active drive gets a remark and otherwise the driver is asked for a destination.
 */
async function startDrive({ answer }: Doing): Promise<void> {
  if (await kt2().searchStartDrive?.()) return;
  if (kt2().routeGet?.()?.active) answer("You're on your way already.");
  else askWhereTo();
}

/**
 * Whether there was a route is read before it is stopped, as afterwards the answer would be lost.
 * A way that was only about to start is given up too, and also counts as ended.
 */
function endRoute({ answer }: Doing): void {
  const wasActive = kt2().routeGet?.()?.active;
  const wasAsked = giveUpWay();
  kt2().navStopRoute?.();
  answer(wasActive || wasAsked ? 'Route ended.' : 'No route is active.');
}

/** What a driver may name after "report a …", and the type that is reported then. */
const HAZARDS = new Map(HAZARD_KEYS.flatMap((key) => REPORTED[key].command.map((word) => [word, REPORTED[key].onePageVoice?.type ?? key] as const)));
/**
 * This is a bare alternation, so a pattern that takes it in must put a group around it, as
 * reported does.
 */
const SIGHTING = 'report|(?:there is|(?:i|you) see|sees)(?: an?| some)?';
/** The voice that announces turns */
const GUIDANCE =
  '(?:navigation|guidance|route|gps|directions?|turn) (?:voice|announcements?|instructions?|sound)|(?:voice|spoken) (?:guidance|navigation|directions|instructions)|guidance';
/**
 * Because "it" is in the list, "stop it" fits pause-music, which stands before cancel-something in
 * the table.
 */
const MUSIC = 'music|songs?|audio|tracks?|radio|it';
/** Whatever it is called: "play some jazz", "play the Rolling Stones" */
const PLAY_IT = 'play (?:some )?(?!(?:.* )?(?:playlist \\w+|next|previous|messages?|texts?|voicemails?|games?|with)\\b)';
/**
 * The exclusions in PLAY_IT keep other commands reachable: "play next" is left for next-track and
 * "play my messages" for read-messages, though both stand further down.
 */
const playsMusic = wanted(new RegExp(`^(?:(?:play|resume|start) (?:(?:some|a) )?(?:${MUSIC})|${PLAY_IT}\\w+(?: music)?|turn (?:back )?on (?:music|radio)|put on (?:some )?music|put (?:some )?music on|resume)\\b`, 'i'));
const playsNamed = ordered(new RegExp(`^${PLAY_IT}.+$`, 'i'));

/**
 * Built once out here because the command puts a check of its own in front of it.
 */
const opensContacts = opens('contacts');
const opensDrive = opens('openDrive', 'start');

/**
 * Uses the looser rule, since "is there a faster way" is a question and still wants another route.
 * The patterns without an end anchor allow more words after "route" or "way".
 */
const OTHER_WAY = asked(
  new RegExp(
    [
      '\\b(?:find|get|show|give|take|want|need|try|look for|is there|are there)\\b.*\\b(?:faster|quicker|better|shorter|another|different|alternat\\w+) (?:route|way)\\b',
      '^(?:another|a different) (?:route|way)$',
      '^(?:find|get|show|give|take|want|need|try|look for|is there|are there)\\b.* way around(?: (?:it|this|that|the .+))?$',
      '^(?:take|get|lead|guide) (?:me|us) around (?:it|this|that|the (?:traffic|jam|accident|crash|closure|construction|roadworks?|backup|mess))$',
    ].join('|'),
    'i',
  ),
);
/** Who is guided where they can't go on needs another way, too. */
const IS_BLOCKED = asked(
  /^(?:(?:the|this) (?:road|street) ends(?: here)?|(?:it|this|that) is a dead end|(?:(?:i|we) )?can not (?:turn|go|get|drive)(?: (?:left|right|through|in|on|there))? (?:here|this way|through))$/i,
);

/**
 * Broad words such as "stop" and "enough" are harmless here only because the command asks first
 * whether messages are being read.
 */
const ENOUGH = asked(
  /^(?:(?:stop|cancel|end)(?: (?:it|that|this|them|now|there|reading|talking|the rest|(?:reading )?(?:(?:the|my|these|those|all) )*(?:messages?|texts?)))*|skip (?:the )?rest|(?:that is |it is )?enough|no more(?: messages?| texts?)?)$/i,
);
/**
 * Matched against the spoken text and not the clauses, because the rule behind ENOUGH passes over
 * clauses that forbid something, as "don't read that" does.
 */
const NO_MORE = /^\W*(?:please )?(?:(?:don't|do not) read\b.*|not now)\W*$/i;
const SKIPS = wanted(/^(?:(?:next|skip)(?: (?:this|that|it|the|one|message|text))*|(?:the )?next (?:one|message|text))$/i);

/** The first that matches wins, so the order is behaviour: some phrases go to another command than they seem to mean. */
export const COMMANDS: Command[] = [
  {
    name: 'skip-message',
    // Outside a reading this is a miss, which leaves "next" and "skip" free for next-track.
    hear: (sentence, said) => (window.KTEye?.isReading?.() ? SKIPS(sentence, said) : null),
    // The assertion holds because hear has just found a reading in progress on the same object.
    run: () => window.KTEye!.skipMessage(),
  },
  {
    name: 'stop-reading',
    // The parentheses matter: NO_MORE is a second try within a reading, and is never tested
    // outside one.
    hear: (sentence, said) => (window.KTEye?.isReading?.() ? (ENOUGH(sentence, said) ?? NO_MORE.exec(withoutWakeWords(said))) : null),
    run: () => window.KTEye!.stopReading(),
  },
  { name: 'open-search', leaves: 'open the search', hear: opens('search'), run: screen('search', 'search') },
  {
    name: 'other-way',
    // Asking for another way counts at any time, but "this road ends here" is only a remark unless
    // somebody is being guided.
    hear: (sentence, said) => OTHER_WAY(sentence, said) ?? (kt2().routeGet?.()?.active ? IS_BLOCKED(sentence, said) : null),
    run: () => void lookForAnotherWay(),
  },
  {
    name: 'stop-on-the-way',
    isWay: true,
    // Stands before the other commands that lead somewhere, so a stop that is wanted during a
    // drive is asked about before leadTo is called. Without an active route the sentence goes on
    // to those commands.
    hear: (sentence) => (kt2().routeGet?.()?.active && wantsStop(sentence) ? [] : null),
    run(_doing, _heard, { route }) {
      const name = nameOf(route!);
      askDriver(stopQuestion(name, destinationName()), { yes: () => leadTo(name), ...aboutPlace(name) });
    },
  },
  {
    name: 'search-query',
    isWay: true,
    hear: leading(/^(?:search|find|navigate to|take me (?:back )?to|go to|directions to)\b(?! (?:the )?(?:next|previous) (?:song|track)\b)/i),
    // The route is there, because leading gives a hit only for a sentence with a plain route.
    run: (_doing, _heard, { route }) => lead(route!),
  },
  {
    name: 'go-there',
    isWay: true,
    hear: unlessAbout(
      wanted(/^(?:take me|go|drive|navigate|get me|find)(?: back)?(?: to)? (?:there|it|that|this|(?:the )?(?:\w+ )?one)(?: instead)?$/i),
      ({ isPlain }) => !isPlain,
    ),
    // "My friend is at the harbor, take me there"
    run: (_doing, _, { route }) => (route?.isPlain ? lead(route) : askWhereTo()),
  },
  { name: 'go-home', isWay: true, hear: ({ route }) => (route?.isPlain && route.name === 'home' ? [] : null), run: (_doing, _heard, { route }) => lead(route!) },
  {
    name: 'start-navigation',
    hear: unlessAbout(wanted(thing('start|begin|launch', 'nav|navigation|navigating|drive|driving|route'))),
    run: (doing) => doing.safely('startNavigation', () => void startDrive(doing)),
  },
  {
    name: 'guidance-voice',
    hear: wanted(new RegExp(`^(?:(?:un)?mute (?:${GUIDANCE}|navigation|directions|turns)|(?:stop|start) announcing (?:turns|directions)|(?:turn|switch) (?:off|on|back on) (?:${GUIDANCE})|(?:silence|disable|enable) (?:${GUIDANCE}))$`, 'i')),
    run({ answer }, [said]) {
      // The matched words are read a second time for the direction. The word borders keep "mute"
      // apart from "unmute" and "disable" apart from "enable", so whatever isn't found here means
      // off.
      const isOn = /\b(?:on|unmute|enable|start)\b/i.test(said!);
      kt2().guidanceSpeaks?.(isOn);
      answer(isOn ? "I'll announce your turns again." : 'Turns will only be shown from now on. To hear them again, say turn on voice guidance.');
    },
  },
  {
    name: 'stop-navigation',
    leaves: 'end the route',
    hear: wanted(ENDS_DRIVE),
    // Ends at once when the sentence is clear about it, or when no route is active, where there is
    // nothing to lose and endRoute finds the fitting answer. In between, with a route running and
    // words that might mean something else, the driver is asked.
    run: (doing, _heard, sentence) => (endsDrive(sentence, destinationName()) || !kt2().routeGet?.()?.active ? doing.safely('stopNavigation', () => endRoute(doing)) : askToEnd(doing)),
  },
  {
    name: 'recenter-map',
    hear: wanted(/^(?:re-?)?center(?: map)?\b/i),
    run: (doing) => doing.safely('recenter', () => kt2().mapRecenter?.()),
  },
  {
    name: 'transport-car',
    hear: wanted(/\b(?:(?:switch|change|use|set)\s+(?:to\s+)?(?:car|driving|drive|vehicle)|car mode)\b/i),
    run: transport('car'),
  },
  {
    name: 'transport-bike',
    hear: wanted(/\b(?:(?:switch|change|use|set)\s+(?:to\s+)?(?:bike|biking|bicycle|cycling|cycle)|bike mode)\b/i),
    run: transport('bike'),
  },
  {
    name: 'transport-walk',
    hear: wanted(/\b(?:(?:switch|change|use|set)\s+(?:to\s+)?(?:walk|walking|pedestrian|foot)|walk(?:ing)? mode)\b/i),
    run: transport('walk'),
  },
  { name: 'open-music', leaves: 'open the music', hear: opens('music'), run: member('musicCenterOpen', 'music', 'Music is') },
  {
    name: 'play-playlist',
    // "Playlist two", "my road trip playlist"
    hear: wanted(/^(?:play|start|open|put on) (?:playlist (.+)|(?:(?:my|the|our) )?(?!(?:my|the|our|an?|some|this|that) )(.+) playlist)$/i),
    // The leading comma skips the whole match. Of the two groups only one is filled: "playlist
    // two" fills the first, "my road trip playlist" the second.
    run: (doing, [, ...names]) =>
      doing.safely('music:playlist', () => {
        const playlist = names.find(Boolean);
        const { musicPlayPlaylist } = kt2();
        if (!musicPlayPlaylist) return doing.answer("Playlists aren't available here.");
        // Promise.resolve accepts a plain value as well as a promise. Only an exact false means
        // that the playlist wasn't found; a player that returns nothing is taken to be playing.
        void Promise.resolve(musicPlayPlaylist(playlist!)).then((isPlaying) =>
          doing.answer(isPlaying === false ? `I can't find a playlist called ${playlist}.` : `Playing playlist ${playlist}`),
        );
      }),
  },
  {
    name: 'play-music',
    // Children are told what to play, too.
    hear: (sentence, said) => playsMusic(sentence, said) ?? (isOverheard() ? null : playsNamed(sentence, said)),
    run: (doing) =>
      doing.safely('music:play', () => {
        // An audio element on the page comes before the app's own player, and the hint to open the
        // Music Center is left for when there is neither.
        if (player()) void player()!.play();
        else if (kt2().musicPlay) kt2().musicPlay!();
        else toast('Open Music Center to select a track');
      }),
  },
  {
    name: 'pause-music',
    hear: wanted(new RegExp(`^(?:(?:pause|stop|mute) (?:(?:playing )?(?:${MUSIC})|talking|speaking|playing)|turn off (?:music|radio)|pause)\\b`, 'i')),
    // The matched words are needed here because "stop talking" fits this command too; whoever says
    // it isn't told that no music is playing.
    run: (doing, [said]) =>
      doing.safely('music:pause', () => {
        if (player()) player()!.pause();
        else if (kt2().musicPause) kt2().musicPause!();
        else if (!/\b(?:talking|speaking)\b/i.test(said!)) doing.answer(NO_MUSIC);
        // Comes after the choice of player, so the focus is released even when there was nothing
        // to pause.
        kt2().audioFocus?.releaseFocus('music');
      }),
  },
  {
    name: 'cancel-something',
    // Needs an active route and a sentence that says a single thing. Putting the clauses in a set
    // lets "Stop. Stop." count as one, while "Stop. Call Mum." counts as two and is left alone.
    // Vaguer words such as "wrong place" are accepted only when the driver has just set out, since
    // later they could be about anything.
    hear: (sentence, said) =>
      kt2().routeGet?.()?.active && new Set(sentence.clauses.map(({ words }) => words.toLowerCase())).size === 1
        ? (endsIt(sentence, '') ?? (givesUp(sentence.clauses[0]!) || (hasJustSetOut() && (isCalledOff(said) || NOT_THERE.test(said))) ? [] : null))
        : null,
    run: askToEnd,
  },
  {
    name: 'next-track',
    hear: wanted(/^(?:(?:play|(?:skip|go|jump) to) )?(?:next|skip(?! (?:breakfast|lunch|dinner)\b))(?: (?:track|song|this))?\b/i),
    // The player's member is used when there is one, and the page's button otherwise. The refusal
    // is said only if the button is missing too.
    run: (doing) => doing.safely('music:next', () => (kt2().musicNext ? kt2().musicNext!() : click('#kt-music-next') || doing.answer(NO_MUSIC))),
  },
  {
    name: 'prev-track',
    hear: wanted(/^(?:(?:go )?back (?:a|one) (?:track|song)|(?:(?:(?:play|go (?:back )?to) )?(?:prev|previous)|back)(?: (?:track|song))?)\b/i),
    run: (doing) => doing.safely('music:prev', () => (kt2().musicPrev ? kt2().musicPrev!() : click('#kt-music-prev') || doing.answer(NO_MUSIC))),
  },
  {
    name: 'open-contacts',
    leaves: 'open your contacts',
    // "Show my contacts" asks who is trusted.
    hear: (sentence, said) => (/\bshow (?:me )?my\b/i.test(said) ? null : opensContacts(sentence, said)),
    run: member('contactsPageOpen', 'contacts', 'Contacts are'),
  },
  {
    name: 'read-trusted',
    hear: asked(thing('read|list|show|who are', '(?:(?:trusted|emergency) )*contacts?')),
    run(doing) {
      // The contacts kept on the phone stand in only when the app can't give a list. An empty list
      // from the app is taken as it is, and leads to the answer that none are set.
      const names = (kt2().getTrustedContacts?.() ?? trustedContacts()).map(({ name }) => name).join(', ');
      doing.answer(names ? `Your trusted contacts are: ${names}` : 'You have no trusted contacts set yet.');
      if (names) toast(`Trusted: ${names}`);
    },
  },
  {
    name: 'read-messages',
    hear: asked(/\b(?:(?:read|play|check|tell|do i have)(?: me)? )?(?:(?:my|the|any) )*(?:new |unread )?(?:(?:text )?messages|texts)$/i),
    run: ({ answer }) => void readMessages(answer),
  },
  {
    name: 'open-messaging',
    leaves: 'open your messages',
    hear: opens('messages'),
    run: member('msgCenterOpen', 'messages', 'Messages are'),
  },
  { name: 'open-profile', leaves: 'open your profile', hear: opens('profile'), run: screen('profile', 'profile') },
  { name: 'open-settings', leaves: 'open the settings', hear: opens('settings'), run: screen('settings', 'settings page') },
  {
    name: 'greeting',
    // Whoever goes on after it wants something.
    hear: (_, said) =>
      /^\W*(?!(?:there|again)\b)(?:(?:hello|hi|hey|good (?:morning|evening|afternoon|night)|wake up|(?:are )?you (?:there|listening)|(?:can|do|did) you hear me|there|again)\b\W*)+(?:how are you\W*)?$/i.exec(
        withoutWakeWords(said),
      ),
    run(doing, [said]) {
      // The full greeting is given once in a session. After that "hello" gets no answer, while
      // "are you there" does, because it contains "you" and so asks for one.
      if (kt2()._greetedThisSession) return void (/\byou\b/i.test(said!) && doing.answer("I'm here."));
      kt2()._greetedThisSession = true;
      const { active, destination } = kt2().routeGet?.() ?? {};
      const where = destination?.name || kt2().currentDestination;
      // The destination may lack a name, in which case the sentence still ends properly with "your
      // destination".
      const state = active && destination ? `Still navigating to ${where || 'your destination'}.` : 'Ready when you are.';
      doing.answer(`${kt2().pilotGreeting?.()} ${state}`);
    },
  },
  {
    name: 'guide-on',
    hear: wanted(/\b(?:(?:enable|turn on|start|activate) guide|guide on)\b/i),
    run(doing) {
      // Turning on comes before the answer, and the answer depends on whether the page has the
      // member, not on how the call went.
      doing.safely('guideEnable', () => kt2().guideEnable?.());
      doing.answer(kt2().guideEnable ? 'Korvel Guide is now active. I will point out landmarks and areas along your route.' : NO_GUIDE);
    },
  },
  {
    name: 'guide-off',
    hear: wanted(/\b(?:(?:disable|turn off|stop|deactivate) guide|guide off)\b/i),
    run(doing) {
      doing.safely('guideDisable', () => kt2().guideDisable?.());
      doing.answer(kt2().guideDisable ? 'Korvel Guide is off.' : NO_GUIDE);
    },
  },
  {
    name: 'capabilities',
    hear: asked(/\b(?:what can (?:you|i)(?: do| say| ask)?|show commands?|commands?|capabilities|what do you (?:know|do))\b/i),
    run(doing) {
      kt2().eyeWhatCanIDo?.();
      // The call before this only shows a toast and returns phrases that aren't used here. The
      // spoken list comes from the capability core, and without it nothing is said.
      const all = kt2().eyeCapabilityCoreV1?.capabilitiesText();
      if (all) doing.answer(all);
    },
  },
  {
    name: 'open-help',
    leaves: 'open the help',
    hear: asked(/\b(?:(?:open|show) (?:help center|help|how)|(?:open|show|i need) instructions)\b/i),
    run: (doing) => doing.safely('screenShow:help', () => openScreen('help') || doing.answer('There is no help page here. Ask me what I can do.')),
  },
  { name: 'open-ar', leaves: 'open the camera view', hear: opens('camera', 'start'), run: screen('ar', 'camera view') },
  { name: 'open-opendrive', leaves: 'open Open Drive', hear: (sentence, said) => opensDrive(sentence, said) ?? wanted(/^(?:open|free) drive$/i)(sentence, said), run: screen('opendrive', 'Open Drive') },
  {
    name: 'open-saved-places',
    leaves: 'open your saved places',
    hear: opens('savedPlaces', 'manage'),
    run: (doing) =>
      doing.safely('savedPlaces', () => {
        openScreen('profile');
        // The button belongs to the profile screen, so it is looked up after the delay. If it
        // isn't there by then, the profile simply stays open.
        setTimeout(() => click('[data-action="profile-edit"]'), NAMES_AFTER_MS);
      }),
  },
  {
    name: 'open-sync',
    leaves: 'open the settings',
    hear: opens('sync'),
    run: (doing) =>
      doing.safely('openSyncCenter', () => {
        // A screen that opens closes what lies over it.
        openScreen('settings');
        kt2().openSyncCenter?.();
      }),
  },
  {
    name: 'report-hazard',
    hear: reported(SIGHTING, 'hazard|accident|pothole|debris|object|danger|crash'),
    // Only opens the form, unlike report-typed further down, which may submit. A sentence that
    // fits both ends here, so the driver has to send it by hand.
    run: (doing) =>
      doing.safely('hazardOpen', () => {
        doing.answer(kt2().hazardOpen ? 'Opening hazard report. Please confirm before submitting.' : NO_REPORTS);
        kt2().hazardOpen?.();
      }),
  },
  { name: 'open-map', hear: opens('map'), run: screen('map', 'map') },
  {
    name: 'sos',
    // Only help that is called for starts an SOS; any other value of help is a miss here.
    hear: ({ help }) => (help === 'called' ? [] : null),
    run(doing) {
      kt2().eyeWaveform?.setStatus('emergency');
      // The start runs inside safely, so the driver is told if it fails.
      doing.safely('sosTrigger', startSos);
    },
  },
  {
    name: 'eta-query',
    hear: (sentence) => (asksForWayLeft(sentence, kt2().routeGet?.()?.destination?.name) ? [] : null),
    run(doing) {
      // Worked out once, so that the spoken answer and the notice can't differ. The notice shows
      // no more than its first 60 characters.
      const answer = timeLeft();
      doing.answer(answer);
      toast(answer.slice(0, 60));
    },
  },
  {
    name: 'mute-voice',
    // A second clause makes it a miss, because "quiet" may then belong to some other remark. When
    // the words were overheard, they must contain "mute" or "voice", so "be quiet" said to a child
    // leaves the Eye its voice.
    hear: (sentence, said) =>
      // Children are told to be quiet, too.
      sentence.clauses.length > 1 || (isOverheard() && !/\b(?:mute|voice)\b/i.test(said))
        ? null
        : wanted(/\b(?:mute|(?:be )?quiet|silence|stop talking|stop speaking|turn off (?:voice|sound)|shut up|shush|hush)(?: voice| yourself| eye)?(?: for \w+(?: \w+)?)?\b/i)(sentence, said),
    run(doing) {
      window.KTEye?.stopReading?.(true);
      // Said before the mute is set, while unmute-voice speaks after lifting it. Turning either
      // order round would put the confirmation into the muted time.
      doing.answer('Voice muted. Say unmute to restore.');
      setMuted(true);
      toast('🔇 Korvel Eye voice muted');
    },
  },
  {
    name: 'unmute-voice',
    // The second pattern is loose enough to fit "you can talk now", so it is tried only while the
    // Eye is muted. At other times such words aren't a command.
    hear: (sentence, said) =>
      wanted(/\b(?:unmute(?: yourself| voice| eye)?|(?:speak|start (?:speaking|talking)) again|restore voice|turn (?:voice|sound) back on|turn (?:back )?on (?:voice|sound))\b/i)(sentence, said) ??
      (kt2()._eyeMuted ? /^\W*(?:you (?:can|may) )?(?:now )?(?:speak|talk)(?: again| now| to me)*\W*$/i.exec(withoutWakeWords(said)) : null),
    run(doing) {
      // Whoever hears the Eye already misses the other voice.
      if (!kt2()._eyeMuted) kt2().guidanceSpeaks?.(true);
      setMuted(false);
      doing.answer("I'm back. How can I help?");
      toast('🔊 Korvel Eye voice restored');
    },
  },
  {
    name: 'report-typed',
    hear: reported(`${SIGHTING}|warning|heads up`, [...HAZARDS.keys()].join('|')),
    run(doing, [, heard]) {
      // The pattern ignores case but the lookup in the map doesn't, so the word is put in lower
      // case first.
      const word = heard!.toLowerCase();
      const settings = getEyeSettings();
      kt2().eyeWaveform?.setStatus('hazard');
      // Scheduled before the checks below, so the waveform goes back to idle even when they refuse
      // the report.
      setTimeout(() => kt2().eyeWaveform?.setStatus('idle'), HAZARD_SHOWN_MS);
      // Only an explicit false turns reports off; a setting that was never made leaves them on.
      if (settings.hazard === false) return doing.answer('Hazard detection is disabled in settings.');
      if (!kt2().hazardOpen) return doing.answer(NO_REPORTS);
      doing.answer(`${word} detected. Capturing evidence and preparing report.`);
      doing.safely('hazardOpen', () => {
        kt2().hazardOpen!();
        // A word without an entry is still reported, under the general type.
        const submit = () => kt2().hazardSubmitFromVoice?.(HAZARDS.get(word) ?? 'hazard');
        // With the confirm setting on, the form stays open for the driver to send. Otherwise it is
        // submitted 600 ms after it was opened.
        if (!settings.confirm) setTimeout(submit, SUBMIT_AFTER_MS);
      });
    },
  },
  {
    name: 'speed-limit-correction',
    hear: asked(
      /\b(?:correct speed (?:limit )?to|speed limit is|(?:the )?limit is|(?:the )?(?:speed )?limit here is|(?:that |the )?sign (?:here )?says|(?:it )?should be) (\d{1,3})(?: (?:mph|miles (?:per|an) hour))?$/i,
    ),
    run(doing, [transcript, heard]) {
      const mph = Number(heard);
      // Both limits are allowed: 5 and 90 go on, 4 and 91 are refused. The pattern takes up to
      // three digits, so a misheard 350 is caught here as well.
      if (mph < 5 || mph > 90) return doing.answer('That does not look like a valid speed limit.');
      // Passes the heard number on for confirmation instead of setting it, along with the words it
      // came from and the means to answer.
      confirmLimit(mph, transcript!, doing.answer);
    },
  },
  {
    name: 'home-address',
    hear: asked(/\b(?:where is (?:home|house)|what is (?:home|house) address|what is address of (?:home|house)|home address|where do (?:i|we) live)$/i),
    run: () => void tellOwnAddress(),
  },
  {
    name: 'navigate-freeform',
    isWay: true,
    hear: leading(/^/),
    // The empty pattern behind this fits any wording, so a wanted, plain route that none of the
    // commands above has taken is followed here.
    run: (_doing, _heard, { route }) => lead(route!),
  },
  {
    name: 'way-to',
    isWay: true,
    // Takes whatever route is left at the end of the table, so it must stay behind the stricter
    // commands; further up it would turn their clear orders into questions.
    hear: ({ route }) => (route ? [] : null),
    // Only a wish: the driver may be on another way already.
    run(_doing, _heard, sentence) {
      const route = sentence.route!;
      const name = nameOf(route);
      // A question about the distance is answered without offering the route. For anything else
      // the offer leaves out "to" before "home": "start a route home", but "start a route to the
      // zoo".
      if (asksHowFar(sentence)) void tellHowFar(name);
      else askDriver(`Should I start a route ${route.name === 'home' ? '' : 'to '}${name}?`, { yes: () => leadTo(name), ...aboutPlace(name) });
    },
  },
];

/**
 * These texts can stand below the table because the runs read them only when called, after the
 * module has loaded. Using one while the table is being built would throw.
 */
const NO_MUSIC = 'No music is playing here.';
const NO_GUIDE = "Korvel Guide isn't available here.";
const NO_REPORTS = "Hazard reports aren't available here.";
