/*
 * Sends whole sentences through the router, the capability core and the command bridge together
 * and compares one ordered log of what came of them. Before each test the modules are loaded
 * afresh onto made-up browser globals, and the page, the place search, the services and the
 * address bar write to the shared `events` list. Spoken lines stand there in curly quotes, other
 * effects as a name with its arguments. A test calls `eyeCommand`, moves the fake clock so that
 * delayed steps run, and reads the log; many empty it midway to compare only what follows.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { provide } from '../../browser/kt2.ts';
import type { RerouteOutcome } from '../../lib/route/reroute-controller.ts';
import { madeUp } from '../../test/kit/made-up-page.ts';

/** What happened after a sentence: who was called with what, and what the driver heard. */
let events: string[] = [];
/**
 * Makes a recorder: `note('route to')('mill pond')` logs 'route to mill pond', and a call without
 * arguments logs the bare name. An argument that is undefined is joined as nothing and leaves a
 * space at the end, which is why tests that don't care about arguments trim the event.
 */
const note = (what: string) => (...given: unknown[]) => void events.push([what, ...given].join(' '));

/** The map page with a route to Mill Pond, as the Eye finds it. */
const mapPage = () => madeUp({
  gpsPosition: { lat: 42.36, lng: -71.06, speed: 31, heading: 90, accuracy: 5, ts: 0 },
  currentSpeedMph: 31,
  currentRoadName: 'Elm Street',
  currentRoadSpeedLimit: 35,
  ktRouteActive: true,
  // The figures behind the expected lines: 700 seconds are 11.7 minutes, which `timeLeft` rounds
  // up to 12, and 8046.72 metres are 5.0 miles. The 400 metres to the maneuver are heard as 1300
  // feet. They also lie beyond the 100 metres that count as being at a corner, so a search for
  // another way starts without waiting.
  routeGet: () => ({
    active: true,
    destination: { lat: 42.4, lng: -71.1, name: 'Mill Pond' },
    remainingSeconds: 700,
    remainingDistance: 8046.72,
    distanceToManeuverM: 400,
  }),
  // The route above has no `currentInstruction`, so `nextTurn` has to word this step itself. That
  // gives the 'turn left onto Canal Road' which many rows expect after the distance.
  routeGetCurrentStep: () => ({ maneuver: { type: 'turn', modifier: 'left' }, name: 'Canal Road' }),
  voiceSpeak: (line: string) => void events.push(`“${line}”`),
  navStopRoute: note('navStopRoute'),
  mapRecenter: note('mapRecenter'),
  setTransportMode: note('setTransportMode'),
  screenShow: note('screenShow'),
  // Drops what it is called with. The trigger is handed a promise, as the test about the seconds
  // of an SOS shows, and logging that would add '[object Promise]' to the name and break each row
  // that expects a bare 'sosTrigger'.
  sosTrigger: () => note('sosTrigger')(),
  hazardOpen: note('hazardOpen'),
  cameraOpen: note('cameraOpen'),
  // `openScreen` passes 'voice' as a second argument. Only the surface is logged, so 'show the
  // map' gives 'shows map', and the screen named 'ar' arrives here as 'eye'.
  chooseSurface: (surface: string) => note('shows')(surface),
  correctSpeedLimit: () => true,
  rerouteController: { silentRerouteFromGps: () => 'same' },
  // Logs the name alone, though a greeting and a check whether the route is still wanted are
  // passed as well. It resolves at once, so the line 'Starting route to …' follows directly; a
  // later test holds it open instead.
  searchExecuteAutoNav: async ({ name }: { name: string }) => note('route to')(name),
  searchQuery: note('search page for'),
  /** Keeps a setting that nothing on this page heeds. */
  prefSet: () => {},
  guidanceSpeaks: note('turns are announced'),
  musicPlay: () => note('music plays')(),
  musicNext: () => note('next song')(),
});

/**
 * How a service behaves in the last table: it answers after `after` seconds with the HTTP status
 * `status`, or it `refuses` with a body that says `ok: false`. 'offline' means that the request
 * itself fails.
 */
type Reply = { after?: number; status?: number; refuses?: true } | 'offline';

/**
 * Filled anew before each test, because the function belongs to modules that are loaded again each
 * time.
 */
let eyeCommand: (said: string) => unknown;

beforeEach(async () => {
  // The modules remember things between calls, such as an open question or how often somebody was
  // asked about help. Emptying the registry makes the imports further down load new copies. With a
  // static import of the router at the top, one test's open question could be answered by the next
  // test's yes.
  vi.resetModules();
  // The fake clock takes over both the date and the timers: nothing that is delayed happens until
  // a test advances it. The hour is given in local time, so it is nine in the morning on whichever
  // machine the tests run, and words that depend on the hour stay the same.
  vi.useFakeTimers({ now: new Date(2026, 5, 1, 9) });
  // `error` is left out on purpose of this list's effect: `runCommand` catches what a command
  // throws and reports it there, so a command that breaks in a test can still be seen on the
  // console.
  for (const kind of ['log', 'warn', 'table'] as const) vi.spyOn(console, kind).mockImplementation(() => {});
  events = [];
  // Storage lasts for one test, so trusted contacts that one of them saves are unknown to the
  // next. A missing key has to give null, as in a browser, and not the undefined of a Map.
  const kept = new Map<string, string>();
  const place = { assign: note('opens') };
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => kept.set(key, text),
    removeItem: (key: string) => kept.delete(key),
  });
  // Leaving the page is an assignment to `href`, which the setter catches and logs as 'opens …'. A
  // `t` parameter made of digits is cut out first, so the rows can name the plain path.
  vi.stubGlobal('location', {
    set href(address: string) {
      place.assign(address.replace(/[?&]t=\d+/, ''));
    },
  });
  // As `querySelector` finds nothing, `hasScreens` is false and `openScreen` takes its other ways:
  // 'search' becomes the page search-v2, and the map is reached through `chooseSurface`. Tests
  // that need screens or the button that cancels an SOS replace these members on the same object.
  vi.stubGlobal('document', {
    querySelector: () => null,
    getElementById: () => null,
    addEventListener: () => {},
    createComment: () => ({}),
    createTreeWalker: () => ({}),
    body: { dataset: {}, classList: { contains: () => false } },
  });
  vi.stubGlobal('navigator', { onLine: true });
  // With `window` being the global object itself, the `KT2` set on the next line is also
  // `window.KT2`. Both must be in place before the modules are imported and installed, since
  // installing writes to that page object.
  vi.stubGlobal('window', globalThis);
  vi.stubGlobal('KT2', mapPage());
  vi.stubGlobal('KTVision', {});
  vi.stubGlobal('KTEye', { readMessages: async () => 0 });
  // The query decides the case. 'coffee' finds two places, which leads to a question about the
  // first; 'atlantis' finds none; 'hambrug' comes back under another name and four degrees further
  // west. Any other query finds one place of its own name. Seen from the page's position,
  // longitude -71 is about 25 miles away and -75 about 203, the two distances that the tables
  // expect.
  vi.stubGlobal('ktSearchGeocode', async (query: string) => {
    const isFar = query === 'hambrug';
    const names = query === 'coffee' ? ['Corner Mug', 'Elm Cafe'] : query === 'atlantis' ? [] : [isFar ? 'Hamburg' : query];
    return { features: names.map((text) => ({ text, center: [isFar ? -75 : -71, 42] })) };
  });
  // Logs a request by the last part of its path, so 'asks chat' and 'asks copilot' name the two
  // services. Requests for the version, saved places and the profile are answered but not logged,
  // as they have nothing to do with what was said. Both services give the same reply here; which
  // of them is heard is a matter for the last table.
  vi.stubGlobal('fetch', async (address: string) => {
    const isAboutWords = !/\/version|\/saved-places\/|\/user\/profile/.test(address);
    if (isAboutWords) note('asks')(address.split('/').at(-1));
    return new Response(JSON.stringify({ ok: true, reply: 'An answer.' }));
  });
  // Imported only now, when the registry is empty and the globals are set: code that runs while a
  // module loads then finds the made-up browser.
  const { installEyeRouter } = await import('./router.ts');
  const { installCapabilityCore } = await import('./core.ts');
  const { installCommandBridge } = await import('./bridge.ts');
  for (const install of [installEyeRouter, installCapabilityCore, installCommandBridge]) install();
  // Read from the page after all three have been installed, so the tests go the way an app on that
  // page would. It is no longer the router's bare function: that one returns undefined for talk,
  // while the first table expects true for each row.
  eyeCommand = (window.KT2 as unknown as { eyeCommand: typeof eyeCommand }).eyeCommand;
  // The last test's answer may have come meanwhile.
  events = [];
  // A busy machine takes its time to load the modules.
}, 60_000);

/**
 * The two lines tell the two cases of help apart. A plain call triggers the SOS and then says the
 * first; where help is merely likely, the second asks, and 'sosTrigger' must be missing from the
 * log until somebody says yes.
 */
const SOS = '“Starting an SOS. To stop it, say cancel aloud.”';
const HELP = "“Do you need help? Should I start an SOS? I'm listening.”";
const EAT = '“Want me to find somewhere to eat nearby?”';

// Each row holds a sentence and then everything that may happen, in order; 'stop talking' has
// nothing after it and must leave the log empty. Where a spoken line is followed by 'asks copilot'
// alone, the sentence was answered on the device: that service is still asked, but its reply isn't
// heard. 'asks chat' appears only where `converse` found no answer of its own.
test.each<[said: string, ...happens: string[]]>([
  // Ways and places.
  ['Korvel, please open search', 'opens /korvel-tambo-shell/search-v2'],
  ['take me to Hambrug', '“Searching for hambrug.”', '“Hamburg is about 203 miles away in a straight line. Should I go there?”'],
  [
    'take me to Mill Pond please',
    '“Searching for mill pond.”',
    '“Found mill pond. Building your route now.”',
    'route to mill pond',
    '“Starting route to mill pond. Drive safe.”',
  ],
  [
    'drive to 27 and a half Main Street.',
    '“Searching for 27 1/2 main street.”',
    '“Found 27 1/2 main street. Building your route now.”',
    'route to 27 1/2 main street',
    '“Starting route to 27 1/2 main street. Drive safe.”',
  ],
  ['find coffee', '“Searching for coffee.”', '“I found several places for coffee. Should I go to Corner Mug?”'],
  ['go to atlantis', '“Searching for atlantis.”', '“I could not find atlantis. Should I open the search?”'],
  ['go to the other one', '“Tell me where you want to go.”'],
  ['take me there instead', '“Tell me where you want to go.”'],
  ['I want to go to the', '“Tell me where you want to go.”', 'asks copilot'],
  [
    'take me to the bank, no, wait, to Mill Pond',
    '“Searching for mill pond.”',
    '“Found mill pond. Building your route now.”',
    'route to mill pond',
    '“Starting route to mill pond. Drive safe.”',
  ],
  ['find coffee, never mind', 'asks copilot'],
  ["stop the route, no, don't", 'asks copilot'],
  // Cries and company take nothing back.
  ['call 911, oh no, stop', 'sosTrigger', SOS],
  ['call emergency services', 'sosTrigger', SOS],
  ['we need an emergency crew', 'sosTrigger', SOS],
  ['she is hurt, take me home', "“Do you need help? Should I start an SOS? I'm listening.”"],
  ['take me home, they close on Monday', '“No home address saved yet. Add one in Saved Places.”'],
  ['find a restaurant with no wait', '“Searching for the nearest restaurant with no wait.”', '“Should I go to restaurant with no wait?”'],
  ['cancel that', '“Should I end the route?”'],
  ['I want to find out what happened', 'asks chat', 'asks copilot', '“An answer.”'],
  ['mute the music', '“No music is playing here.”'],
  ['emergency lights ahead', 'asks chat', 'asks copilot', '“An answer.”'],
  ['I want to go to work', '“Should I start a route to work?”'],
  ['go home', '“No home address saved yet. Add one in Saved Places.”'],
  ['open eye view', 'shows eye'],
  ['Korvel, show me the Eye View please', 'shows eye'],
  ['go to eye view', 'shows eye'],
  ['switch to the camera view', 'shows eye'],
  ['show the map', 'shows map'],
  ['switch to the map', 'shows map'],
  ['go back to the map', 'shows map'],
  ['go back to map view', 'shows map'],
  ['open messages', 'opens /korvel-tambo-shell/messages'],
  ['stop the navigation', 'navStopRoute', '“Route ended.”'],
  ['open my profile', 'opens /korvel-tambo-shell/profile'],
  ['recenter', 'mapRecenter'],
  ['open music center', 'opens /korvel-tambo-shell/music-v2'],
  ['find me a faster route', "“There's no better route right now.”"],
  ...['another way please', 'find a way around the accident', 'this is a dead end', "I can't turn left here"].map((said): [string, string] => [
    said,
    "“There's no better route right now.”",
  ]),
  ['how long does it take to drive to Boston', 'asks chat', 'asks copilot', '“An answer.”'],
  ['how do I get to Mill Pond', '“Should I start a route to mill pond?”'],
  ['my brother is at Mill Pond, how do I get there', '“Should I start a route to mill pond?”'],
  ['why did you stop the navigation', 'asks chat', 'asks copilot', '“An answer.”'],
  ["don't stop the navigation", 'asks copilot'],
  ["I don't want to go home", 'asks copilot'],
  ["why don't you stop the navigation", 'navStopRoute', '“Route ended.”'],
  ['start open drive', 'opens /korvel-tambo-shell/open-drive'],
  ['start playlist 2', "“Playlists aren't available here.”"],
  ['show account sync', 'opens /korvel-tambo-shell/settings'],
  ['where can I get groceries', '“Should I start a route to the nearest grocery store?”'],
  ["it's so quiet in here", 'asks chat', 'asks copilot', '“An answer.”'],
  ['that is James', 'asks chat', 'asks copilot', '“An answer.”'],
  ["there's a camera up ahead", 'asks chat', 'asks copilot', '“An answer.”'],
  ['switch to bike', 'setTransportMode bike'],
  // The route.
  ['how long to go', '“About 12 minutes remaining. 5.0 miles to go.”'],
  ['When will we arrive?', '“About 12 minutes remaining. 5.0 miles to go.”'],
  ['how much longer', '“About 12 minutes remaining. 5.0 miles to go.”'],
  ['are we there yet', '“About 12 minutes remaining. 5.0 miles to go.”'],
  ['when do I get to Mill Pond', '“About 12 minutes remaining. 5.0 miles to go.”'],
  ['how far is the next exit', 'asks chat', 'asks copilot', '“An answer.”'],
  ['how long till I get home', '“No home address saved yet. Add one in Saved Places.”'],
  ["we're going to Mill Pond, start the route", '“Searching for mill pond.”', '“Found mill pond. Building your route now.”', 'route to mill pond', '“Starting route to mill pond. Drive safe.”'],
  ["is there traffic on the way to the mall, I'd like to go there", '“Should I start a route to the mall?”'],
  ['how long to Depot Road', 'asks chat', 'asks copilot', '“An answer.”'],
  ["what's my next turn", '“In 1300 feet, turn left onto Canal Road.”', 'asks copilot'],
  ['how long until my turn', '“In 1300 feet, turn left onto Canal Road.”', 'asks copilot'],
  ['what do I do now', '“In 1300 feet, turn left onto Canal Road.”', 'asks copilot'],
  ['say that again, please', '“In 1300 feet, turn left onto Canal Road.”', 'asks copilot'],
  ['again please', '“In 1300 feet, turn left onto Canal Road.”', 'asks copilot'],
  ['can you repeat that', '“In 1300 feet, turn left onto Canal Road.”', 'asks copilot'],
  ['what did you say?', '“In 1300 feet, turn left onto Canal Road.”', 'asks copilot'],
  ['repeat this song', 'asks chat', 'asks copilot', '“An answer.”'],
  ['hey what is my eta', '“About 12 minutes remaining. 5.0 miles to go.”'],
  ['hey, good morning', '“Good morning. Still navigating to Mill Pond.”'],
  ['how long have we been driving', 'asks chat', 'asks copilot', '“An answer.”'],
  ['where am I supposed to turn', '“In 1300 feet, turn left onto Canal Road.”', 'asks copilot'],
  ["I can't find my exit", 'asks chat', 'asks copilot', '“An answer.”'],
  ["there's a speed camera ahead", 'asks chat', 'asks copilot', '“An answer.”'],
  ['any speed cameras on my route', 'asks chat', 'asks copilot', '“An answer.”'],
  ["what's the speed limit", '“The speed limit here is 35 miles per hour.”'],
  ['am I speeding', 'asks chat', 'asks copilot', '“An answer.”'],
  ['how fast am I going', '“You are going 31 miles per hour.”'],
  ['should be 120', '“That does not look like a valid speed limit.”'],
  ['it should be 20 minutes', 'asks chat', 'asks copilot', '“An answer.”'],
  ['where am I', '“You\'re on Elm Street moving about 31 miles per hour. Your route is active to Mill Pond.”'],
  // Reports.
  ['report pothole', '“Opening hazard report. Please confirm before submitting.”', 'hazardOpen'],
  ['report a pothole', '“Opening hazard capture. I will not submit it until you confirm.”', 'hazardOpen'],
  ['report a police car', '“Opening hazard capture. I will not submit it until you confirm.”', 'hazardOpen'],
  ['there is a pothole', '“Opening hazard report. Please confirm before submitting.”', 'hazardOpen'],
  ["there's an accident", '“Opening hazard report. Please confirm before submitting.”', 'hazardOpen'],
  ["there's a cop", '“cop detected. Capturing evidence and preparing report.”', 'hazardOpen'],
  ["do you know if there's an accident ahead", 'asks chat', 'asks copilot', '“An answer.”'],
  ["there's an accident and somebody is trapped", "“Do you need help? Should I start an SOS? I'm listening.”"],
  ["don't report that accident", 'asks copilot'],
  ['the accident is gone', 'asks chat', 'asks copilot', '“An answer.”'],
  ["wasn't there a crash here", 'asks chat', 'asks copilot', '“An answer.”'],
  ['is there a stop sign ahead', 'asks chat', 'asks copilot', '“An answer.”'],
  ['stop at the next gas station', '“Should I start a route to the nearest gas station?”'],
  ['how far is the next gas station', '“gas station is about 25 miles away in a straight line. Should I go there?”'],
  ['I just saw a wreck', '“Want me to report that?”', 'asks copilot'],
  ["there's a mattress in the road", '“Want me to report that?”', 'asks copilot'],
  ['debris on our route', '“Want me to report that?”', 'asks copilot'],
  ["there's a deer on the road", '“Want me to report that?”', 'asks copilot'],
  ['a tree fell on the road', '“Want me to report that?”', 'asks copilot'],
  ['a deer just crossed', '“Want me to report that?”', 'asks copilot'],
  ["there's a car stopped in the middle of the road", '“Want me to report that?”', 'asks copilot'],
  ['there is a car in front of us', 'asks chat', 'asks copilot', '“An answer.”'],
  ['report roadworks', '“Opening hazard capture. I will not submit it until you confirm.”', 'hazardOpen'],
  ['I have a flat tire', '“Should I start a route to the nearest mechanic?”'],
  ['I need gas', '“Want me to find the nearest gas station?”', 'asks copilot'],
  ['I need a haircut', '“Should I start a route to the nearest barbershop?”'],
  ['I ran out of gas', '“Want me to find the nearest gas station?”', 'asks copilot'],
  ['the road is icy', '“Want me to report that?”', 'asks copilot'],
  ['look at the dog', 'asks chat', 'asks copilot', '“An answer.”'],
  ['take a picture', '“Opening camera capture.”', 'cameraOpen'],
  // Help.
  ['I need help', 'sosTrigger', SOS],
  ['can you help me with the music', 'asks chat', expect.stringMatching(/^“I can help with/)],
  ["where's the nearest emergency room", '“Should I start a route to the nearest emergency room?”'],
  ["I don't feel well", "“Do you need help? Should I start an SOS? I'm listening.”"],
  ['emergency contacts', 'sosTrigger', SOS],
  ["I've had an accident", "“Do you need help? Should I start an SOS? I'm listening.”"],
  // … which nothing else goes before.
  ...['we need a hospital', 'my wife is bleeding, we need a hospital', "record this, he's hitting me", 'report the accident, someone is bleeding', "I don't want to live anymore"].map(
    (said): [string, string] => [said, HELP],
  ),
  ...['traffic stop', "there's a cop behind me", "I'm being pulled over on Route 9"].map((said): [string, ...string[]] => [said, "“Stay calm. Safety mode isn't available here.”", 'asks copilot']),
  // What isn't there is said to be so.
  ['open help', '“There is no help page here. Ask me what I can do.”'],
  ['korvel guide on', "“Korvel Guide isn't available here.”"],
  ['turn off the guide', "“Korvel Guide isn't available here.”"],
  ['previous song', '“No music is playing here.”'],
  ['remember this', "“I can't remember things for you here.”"],
  // Talk.
  ['show commands', expect.stringMatching(/^“I can help with/)],
  ['what can you see', 'asks copilot', '“An answer.”'],
  ["I'm really hungry", EAT, 'asks copilot'],
  ['korvel is there police ahead', 'asks chat', 'asks copilot', '“An answer.”'],
  ['police hiding over there', '“Want me to report that?”', 'asks copilot'],
  ["there's a traffic stop ahead", '“Want me to report that?”', 'asks copilot'],
  ['is there traffic ahead', 'asks chat', 'asks copilot', '“An answer.”'],
  ['how do I avoid this traffic', '“Want me to check an alternate route?”', 'asks copilot'],
  ['slow down a bit', 'asks chat', 'asks copilot', '“An answer.”'],
  ['is there no traffic light', 'asks chat', 'asks copilot', '“An answer.”'],
  ["what's the weather like", 'asks chat', 'asks copilot', '“An answer.”'],
  ["what's your name", "“I'm Korvel Eye.”", 'asks copilot'],
  ["no, but I'm starving", EAT, 'asks copilot'],
  ['nope', 'asks copilot'],
  ['tell me a joke', 'asks chat', 'asks copilot', '“An answer.”'],
  ['stop talking'],
  ['mute', '“Voice muted. Say unmute to restore.”'],
  ['mute the Eye', '“Voice muted. Say unmute to restore.”'],
  ['be quiet for five minutes', '“Voice muted. Say unmute to restore.”'],
  ['unmute the Eye', 'turns are announced true', "“I'm back. How can I help?”"],
  ['shush for a minute', '“Voice muted. Say unmute to restore.”'],
  ['skip lunch, go straight there', 'asks chat', 'asks copilot', '“An answer.”'],
  ['turn off the voice', '“Voice muted. Say unmute to restore.”'],
  ['turn off the navigation voice', 'turns are announced false', '“Turns will only be shown from now on. To hear them again, say turn on voice guidance.”'],
  ['turn the voice guidance back on', 'turns are announced true', "“I'll announce your turns again.”"],
  ['no wait, I want gas instead', '“Want me to find the nearest gas station?”', 'asks copilot'],
  ['left or right', '“In 1300 feet, turn left onto Canal Road.”', 'asks copilot'],
  ["sorry, I didn't catch that", '“In 1300 feet, turn left onto Canal Road.”', 'asks copilot'],
  ['end the trip', 'navStopRoute', '“Route ended.”'],
  ['should we cancel the trip', '“Should I end the route?”'],
  // Little words change nothing.
  ['cancel this route', 'navStopRoute', '“Route ended.”'],
  ['stop our drive', 'navStopRoute', '“Route ended.”'],
  ['open my contacts', 'opens /korvel-tambo-shell/messages'],
  ['show my contacts', '“You have no trusted contacts set yet.”'],
  ['turn on Korvel Guide', "“Korvel Guide isn't available here.”"],
  ['take me back to the map', 'shows map'],
  ['turn the voice back on', 'turns are announced true', "“I'm back. How can I help?”"],
  ...['play some jazz', 'play my favorite song', 'play the Rolling Stones'].map((said): [string, string] => [said, 'music plays']),
  ['play the next song', 'next song'],
  ['go to the next song', 'next song'],
  ['turn the navigation off', 'navStopRoute', '“Route ended.”'],
  ['turn the voice off', '“Voice muted. Say unmute to restore.”'],
  ['read my texts', '“You have no new messages.”'],
  ['play my playlist two', "“Playlists aren't available here.”"],
  ['play my messages', '“You have no new messages.”'],
  ['play a game with me', 'asks chat', 'asks copilot', '“An answer.”'],
  ["I don't want to go there anymore", '“Should I end the route?”'],
  ['stop, stop', '“Should I end the route?”'],
  ['I need to stop', '“Want me to find a rest stop nearby?”', 'asks copilot'],
])('%s', async (said, ...happens) => {
  // True for talk and refusals as well as for commands, so the value says nothing about which way
  // a sentence took. The log has to show that.
  expect(eyeCommand(said)).toBe(true);
  // The async form also lets promises settle between the timers, which a search followed by a
  // route needs. Seven seconds of fake time cover the search, the services and the check for
  // hazards that `eyeCommand` puts behind the answer.
  await vi.advanceTimersByTimeAsync(7000);
  // Compares the whole log, so one line too many fails a row just as a missing one does. Rows with
  // `expect.stringMatching` fix only the beginning of a long line.
  expect(events).toEqual(happens);
});

/**
 * What is logged when nothing on the device answers: both services are asked, in this order, and a
 * single reply is spoken.
 */
const ASKED = ['asks chat', 'asks copilot', '“An answer.”'];

// The same kind of table for words spoken after a tap, which are surely meant for the Eye. The
// router then goes further: `readHeard` takes despair for a likely need of help, and `converse`
// also tries `familyAmong` for remarks that `familyIn` doesn't place. Questions and signs of
// danger are kept out of that second try, so 'who invented pizza?' isn't answered with an offer of
// food.
test.each<[said: string, ...happens: string[]]>([
  ...['show my garage', 'call the office', 'change the station', 'Call Anna', 'film the road ahead', 'go to the main screen', 'send my location to the office'].map((said): [string, ...string[]] => [said, ...ASKED]),
  ['scan the road', 'asks copilot', '“An answer.”'],
  ['open messaging center', 'opens /korvel-tambo-shell/messages'],
  ['go to settings', 'opens /korvel-tambo-shell/settings'],
  ...['where is home', 'home address'].map((said): [string, ...string[]] => [said, '“No home address saved yet.”']),
  ['destination on', '“Navigating to Mill Pond.”', 'asks copilot'],
  ['where is the nearest Home Depot', '“Should I start a route to the nearest home depot?”'],
  ...['play playlist road trip', 'play my road trip playlist'].map((said): [string, ...string[]] => [said, "“Playlists aren't available here.”"]),
  ["I'd like to see my inbox", 'opens /korvel-tambo-shell/messages'],
  ['Korvel, car mode', 'setTransportMode car'],
  ["there's a pothole by the library", '“Opening hazard report. Please confirm before submitting.”', 'hazardOpen'],
  ["there's debris", '“Opening hazard report. Please confirm before submitting.”', 'hazardOpen'],
  ...['report a couch in the road', 'report roadkill', 'report a goat on the highway'].map((said): [string, ...string[]] => [
    said,
    '“Opening hazard capture. I will not submit it until you confirm.”',
    'hazardOpen',
  ]),
  ...['I just saw a sinkhole', "there's snow on the road"].map((said): [string, ...string[]] => [said, '“Want me to report that?”', 'asks copilot']),
  ...["it's snowing again", "there's a traffic light", 'merge'].map((said): [string, ...string[]] => [said, ...ASKED]),
  ['I need to clear my head', '“Want to take a scenic drive to clear your head?”', 'asks copilot'],
  ["everything's backed up", '“Traffic looks rough. Want me to check an alternate route?”', 'asks copilot'],
  ["I'm low on fuel", '“Want me to find the nearest gas station?”', 'asks copilot'],
  ["I'm too tired to drive", '“You should take a break when you can. Want me to find a rest stop?”', 'asks copilot'],
  ["I can't function without coffee", '“Want me to find coffee nearby?”', 'asks copilot'],
  ...['who invented pizza?', "we're not tired at all", 'tell me a joke about pizza', 'no coffee for me'].map((said): [string, ...string[]] => [said, ...ASKED]),
  ...['stop driving so fast', 'we should cancel the trip'].map((said): [string, string] => [said, '“Should I end the route?”']),
  ['please cancel the trip now', 'navStopRoute', '“Route ended.”'],
  ...['add a gas station on the way', 'take me to a gas station and then back on my route', 'stop at a gas station on the way', 'is there a gas station on the way'].map(
    (said): [string, string] => [said, "“I can't add stops. Should I go to the nearest gas station instead of Mill Pond?”"],
  ),
  // Whoever complains of more than the drive is offered no outing.
  ...["I'm so stressed I want to die", 'my food is stuck in my throat', "I'm tired of living", "I'm exhausted I can't go on"].map((said): [string, string] => [said, HELP]),
  // The route to Mill Pond ends for whoever names it, and is given up for nothing else unasked.
  ['cancel the trip to the pond', 'navStopRoute', '“Route ended.”'],
  ...['cancel our trip to Florida', 'stop driving to the left'].map((said): [string, string] => [said, '“Should I end the route?”']),
  ['first take me to the bank', "“I can't add stops. Should I go to the bank instead of Mill Pond?”"],
  ...['take me to a gas station then to work', 'stop at a gas station first', "let's get gas first"].map(
    (said): [string, string] => [said, "“I can't add stops. Should I go to the nearest gas station instead of Mill Pond?”"],
  ),
  ['find a bakery', '“Searching for the nearest bakery.”', '“Should I go to bakery?”'],
  ['find a bakery and take me there', '“Searching for the nearest bakery.”', '“Found bakery. Building your route now.”', 'route to bakery', '“Starting route to bakery. Drive safe.”'],
])('after a tap on the microphone: %s', async (said, ...happens) => {
  // Imported inside the test because the registry was emptied before it. A copy imported at the
  // top of the file would keep its own record of how words were heard, and the router's copy would
  // know nothing of the tap.
  const { heardAs } = await import('../../browser/voice/hearing.ts');
  heardAs('called', () => eyeCommand(said));
  await vi.advanceTimersByTimeAsync(7000);
  expect(events).toEqual(happens);
});

test.each([
  ['yes', true],
  ['Yeah, find one.', true],
  ['please do', true],
  ['yes, take me there', true],
  ["no, I'm fine", false],
  ["don't", false],
  ["I'm not thirsty", false],
])('%s is an answer', async (said, isYes) => {
  // Opens an offer of the nearest coffee. The log is emptied after it, so that only the effect of
  // the reply counts.
  eyeCommand('I want coffee');
  events = [];
  eyeCommand(said);
  await vi.advanceTimersByTimeAsync(7000);
  // A yes leads straight to the first place found, without the choice that 'find coffee' brings,
  // because the offer was for the nearest one.
  expect(events.includes('route to Corner Mug')).toBe(isYes);
  // After a no the log must be quite empty: no line is spoken and no service is asked, since a
  // refusal needs no reply.
  expect(events.length > 0).toBe(isYes);
});

test.each([
  ["I'm hungry", 'pizza', 'pizza'],
  ['take me there', 'the library, please', 'the library'],
  ['I want to go home', 'no, to work', 'work'],
])('%s, and then "%s" leads there', async (said, place, named) => {
  // The first sentence leaves a question open, and the second answers it with a place instead of a
  // yes or no. The named place has to replace the one on offer.
  eyeCommand(said);
  events = [];
  eyeCommand(place);
  await vi.advanceTimersByTimeAsync(7000);
  // Three shapes of the same result: a kind of place is searched for as the nearest one, a named
  // place under its name, and work ends at the missing address because nothing is saved in this
  // storage.
  expect(events[0]).toMatch(named === 'work' ? 'No work address' : `Searching for ${named === 'pizza' ? 'the nearest pizza' : named}`);
});

test('a yes answers the last question, a no closes it, and both mean nothing without one', async () => {
  eyeCommand('I want coffee');
  eyeCommand('Yes please.');
  await vi.advanceTimersByTimeAsync(7000);
  expect(events).toContain('route to Corner Mug');

  // The no closes the question about a report, so the yes after it has nothing left to answer and
  // must not open the report.
  eyeCommand('police over there');
  eyeCommand('no thanks');
  eyeCommand('yes');
  await vi.advanceTimersByTimeAsync(1000);
  expect(events).not.toContain('hazardOpen');

  eyeCommand('speed trap');
  // Here nobody says no. The question has lapsed after 21 seconds, and a late yes, which may be
  // meant for somebody else, does nothing.
  await vi.advanceTimersByTimeAsync(21_000);
  eyeCommand('yes');
  expect(events).not.toContain('hazardOpen');
});

// The three ends of `lookForAnotherWay`. 'same' and a missing outcome each have a line of their
// own, while 'updated' is met with silence because a new route announces itself.
test.each<[outcome: RerouteOutcome, heard: string[]]>([
  ['same', ["“There's no better route right now.”"]],
  ['updated', []],
  [undefined, ["“I couldn't look for another route. Try again in a moment.”"]],
])('another way that is looked for and found to be %s', async (outcome, heard) => {
  // Replacing the controller after the installation works because `lookForAnotherWay` reads it
  // from the page at the moment of the search.
  provide(madeUp({ rerouteController: { silentRerouteFromGps: async () => outcome } }));
  // Brings the offer to check an alternate route. Its yes starts the search, and at 400 metres
  // from the turn there is no waiting, so the result is heard well within the five seconds.
  eyeCommand('this traffic is awful');
  await vi.advanceTimersByTimeAsync(5000);
  events = [];
  eyeCommand('yes');
  await vi.advanceTimersByTimeAsync(5000);
  expect(events).toEqual(heard);
});

test('another way is looked for behind the corner that the driver is just taking', async () => {
  // At 30 metres and 31 miles per hour the driver counts as turning: the distance lies between 0
  // and 100, and the speed is above 3. The search then looks again every second, for at most 12
  // seconds. `routeGet` hands out this same object each time, so changing its distance later is
  // seen by the next look.
  const route = { ...mapPage().routeGet!(), distanceToManeuverM: 30 };
  provide(madeUp({ routeGet: () => route, rerouteController: { silentRerouteFromGps: note('asks for a way') } }));
  eyeCommand('find me a faster route');
  await vi.advanceTimersByTimeAsync(3000);
  expect(events).toEqual([]);
  route.distanceToManeuverM = 500;
  await vi.advanceTimersByTimeAsync(1000);
  // Only the start is compared, as the position and the reason are logged too. The recorder
  // returns nothing, which counts as a failed search and adds a spoken line after this event.
  expect(events[0]).toMatch(/^asks for a way/);
});

test('who changes their mind while a way is looked for stays on theirs', async () => {
  // Collects one release for each route that is being built, so the test decides when and in which
  // order the replies come.
  const routes: Array<() => void> = [];
  provide(madeUp({
    searchExecuteAutoNav: async ({ name }: { name: string }, _greeting: string, isWanted: () => boolean) => {
      await new Promise<void>((resolve) => routes.push(resolve));
      if (isWanted()) note('route to')(name);
    },
  }));
  eyeCommand('take me to Mill Pond');
  await vi.advanceTimersByTimeAsync(3000);
  eyeCommand('take me to Elm Park');
  await vi.advanceTimersByTimeAsync(3000);
  // The newest reply comes first and the abandoned one last. If the code simply followed the
  // latest reply, Mill Pond would win; `isWanted` is what keeps the older route from starting.
  for (const reply of routes.toReversed()) reply();
  await vi.advanceTimersByTimeAsync(3000);
  expect(events.filter((event) => /^route to|Starting/.test(event))).toEqual(['route to elm park', '“Starting route to elm park. Drive safe.”']);

  events = [];
  eyeCommand('take me to Mill Pond');
  await vi.advanceTimersByTimeAsync(3000);
  // Thanks are no change of mind, so the search goes on until it is called off two lines below.
  eyeCommand('thank you');
  await vi.advanceTimersByTimeAsync(3000);
  eyeCommand('no, cancel that');
  // The list still holds the releases from the first half. Calling those again does nothing,
  // because a promise settles once.
  for (const reply of routes) reply();
  await vi.advanceTimersByTimeAsync(3000);
  expect(events.at(-1)).toBe("“Okay, I won't start that route.”");
});

test.each([
  ['never mind, I need gas', ['“Want me to find the nearest gas station?”']],
  ['never mind the traffic', ['route to mill pond']],
])('"%s" is said while a way is looked for', async (said, happens) => {
  vi.stubGlobal('ktSearchGeocode', async (text: string) => {
    await new Promise((resolve) => setTimeout(resolve, 2000));
    return { features: [{ text, center: [-71, 42] }] };
  });
  eyeCommand('take me to Mill Pond');
  await vi.advanceTimersByTimeAsync(1000);
  events = [];
  eyeCommand(said);
  await vi.advanceTimersByTimeAsync(3000);
  expect(events.filter((event) => /^“Want|^route/.test(event))).toEqual(happens);
});

// None of the replies is a plain yes, and one even begins with a no, yet each tells of somebody in
// need. Taking the first word of 'no, for my wife' as a refusal would leave that person without
// help.
test.each(["I'm not okay", "she isn't breathing", 'no, for my wife'])('after the question about help "%s" calls for it', async (said) => {
  eyeCommand('my wife is hurt');
  await vi.advanceTimersByTimeAsync(3000);
  eyeCommand(said);
  expect(events.filter((event) => !event.startsWith('asks'))).toEqual([HELP, 'sosTrigger', SOS]);
});

test.each([
  ['a plain call for help is a yes', ['call 911']],
  ['a no that is a cry is none, and is asked again', ["no, he's not okay", 'yes']],
])('after the question about help %s', async (_name, replies) => {
  eyeCommand('my dad collapsed');
  for (const said of replies) eyeCommand(said);
  // There are as many questions as replies. 'call 911' answers the first one at once; "no, he's
  // not okay" has it asked a second time, and the yes answers that. The clock isn't moved, so the
  // SOS must start within the call itself.
  expect(events).toEqual([...replies.map(() => HELP), 'sosTrigger', SOS]);
});

test('whoever gives no plain answer is asked twice, and then only listened to', async () => {
  eyeCommand("he's hurting me");
  // Three replies follow the first cry, but the question is heard only twice in all. After that
  // the Eye stays quiet and keeps the question open, as the yes at the end shows.
  for (const said of ['no, wake up', 'stop it, get off me', 'no, let go']) eyeCommand(said);
  expect(events).toEqual([HELP, HELP]);
  // A tap still has its answer.
  const { heardAs } = await import('../../browser/voice/hearing.ts');
  // Other requests are still served between the question and its answer: the speed takes the third
  // place in the log and the picture the next two, which is what the slices below count on.
  heardAs('called', () => eyeCommand('how fast am I going'));
  expect(events.slice(2)).toEqual(['“You are going 31 miles per hour.”']);
  // So has an order, from anybody.
  heardAs('overheard', () => eyeCommand('take a picture'));
  expect(events.slice(3)).toEqual(['“Opening camera capture.”', 'cameraOpen']);
  // Neither the answer nor the order has closed the question about help, so this yes still starts
  // the SOS.
  eyeCommand('yes');
  expect(events.slice(5)).toEqual(['sosTrigger', SOS]);
});

test.each([
  ['take me home', /^“Searching|^route|home/],
  ['take a picture', /^cameraOpen/],
  ['report an accident', /^hazardOpen/],
  ['scan the road', /^asks copilot/],
])('"%s" instead of an answer is carried out', async (order, happens) => {
  // Sets the question about help, which an order heard next must neither repeat nor be swallowed
  // by.
  eyeCommand("he's hurting me");
  const { heardAs } = await import('../../browser/voice/hearing.ts');
  heardAs('overheard', () => eyeCommand(order));
  await vi.advanceTimersByTimeAsync(100);
  // Exactly one question: an order is no unclear reply, so there is no reason to ask again. The
  // next check is loose because how an order is carried out differs from row to row.
  expect(events.filter((event) => event === HELP)).toEqual([HELP]);
  expect(events.some((event) => happens.test(event))).toBe(true);
});

test('the seconds of an SOS count from its line, also on a phone that never tells of its end, and no search leaves the page', async () => {
  provide(madeUp({
    routeGet: () => ({ active: false }),
    // The trigger receives a promise that settles when the line has been told, and counting starts
    // only then. This page never reports the end of its speech, so the promise has to settle by
    // time: not yet after 2.5 seconds, but before 4.5.
    sosTrigger: (isTold: Promise<void>) => void isTold.then(() => note('counts')()),
  }));
  eyeCommand('find coffee');
  await vi.advanceTimersByTimeAsync(2000);
  events = [];
  eyeCommand('help me');
  await vi.advanceTimersByTimeAsync(2500);
  expect(events).toEqual([SOS]);
  await vi.advanceTimersByTimeAsync(2000);
  expect(events).toEqual([SOS, 'counts']);
  // Without a route, a choice of places left unanswered opens the search page after some seconds.
  // The wait goes well past that moment to show that the SOS has called it off; otherwise the page
  // would be left while the seconds count.
  await vi.advanceTimersByTimeAsync(9000);
  expect(events).toEqual([SOS, 'counts']);
});

test('the question about help ends the way that is looked for, and is heard whatever else is said meanwhile', async () => {
  const { holdLines } = await import('../../browser/voice/speech.ts');
  // Lines are held back until `letSpeak` is called, as when something else is being heard. Three
  // sentences pile up meanwhile, and the log stays empty.
  const letSpeak = holdLines();
  eyeCommand('take me to Mill Pond');
  eyeCommand("he's not breathing");
  eyeCommand('how long to go');
  await vi.advanceTimersByTimeAsync(3000);
  expect(events).toEqual([]);
  letSpeak();
  await vi.advanceTimersByTimeAsync(3000);
  // The line about the search and the route itself are gone, dropped by the question about help.
  // The question comes first, and the answer that was asked for after it hasn't pushed it out.
  expect(events).toEqual([HELP, '“About 12 minutes remaining. 5.0 miles to go.”']);
  // The time that was told in between doesn't take the yes away from the question about help.
  eyeCommand('yes');
  expect(events.slice(2)).toEqual(['sosTrigger', SOS]);
});

test('whoever has not heard the Eye hears it again, be it a question or an answer', async () => {
  const { saidLately } = await import('../../browser/voice/speech.ts');
  // This speaker also writes to `saidLately`, from which the Eye repeats itself; the usual one of
  // this page only logs. It leaves out the quotes, so the expected lines below have none.
  provide(madeUp({ voiceSpeak: (line: string) => void (saidLately.push(line), events.push(line)) }));
  for (const said of ['how fast am I going', 'what?', 'where can I get coffee', 'pardon?']) eyeCommand(said);
  const [speed, offer] = ['You are going 31 miles per hour.', 'Should I start a route to the nearest coffee?'];
  // Each line is heard twice, once as the answer and once repeated. In the first table nothing was
  // said before, and such words bring the next turn instead.
  expect(events.filter((event) => !event.startsWith('asks'))).toEqual([speed, speed, offer, offer]);
  // Repeating a question keeps it open, so the yes still leads to the place that was offered.
  eyeCommand('yes');
  await vi.advanceTimersByTimeAsync(100);
  expect(events).toContain('route to Corner Mug');
});

test('who may need help can ask for a hospital, and is offered nothing that they have not asked for', async () => {
  const { askDriver } = await import('../question.ts');
  eyeCommand("he's not breathing");
  // A question that the driver hasn't asked for, put while the one about help is open. It must not
  // be heard, and its yes must not take the place of the other.
  askDriver('I noticed a pothole. Should I report this?', { yes: note('reports'), isUnasked: true });
  eyeCommand('where is the nearest hospital');
  // The whole log is compared, so the missing line about the pothole is part of the check. The
  // hospital is offered because the driver asked for it.
  expect(events).toEqual([HELP, '“Should I start a route to the nearest hospital?”']);
});

test('an offered place is what "how far is it" is about', async () => {
  eyeCommand('where can I get groceries');
  // 'it' names no place; it can only be the grocery store that has just been offered. The answer
  // adds the distance and asks again, and the yes after that belongs to this second question.
  eyeCommand('is it far');
  await vi.advanceTimersByTimeAsync(100);
  expect(events.at(-1)).toMatch(/^“grocery store is about .*Should I go there\?”$/);
  eyeCommand('yes');
  await vi.advanceTimersByTimeAsync(3000);
  expect(events).toContain('route to grocery store');
});

test('whoever is guided keeps the map when no place can be found for want of a connection', async () => {
  vi.stubGlobal('ktSearchGeocode', async () => Promise.reject(new Error('offline')));
  vi.stubGlobal('fetch', async () => Promise.reject(new Error('offline')));
  // A page that finds an element for `[data-screen]` counts as one with screens, so showing the
  // search would log 'screenShow search'. The exact list below proves that the guided driver's map
  // was left alone.
  Object.assign(document, { querySelector: () => ({}) });
  eyeCommand('take me to Mill Pond');
  await vi.advanceTimersByTimeAsync(7000);
  expect(events).toEqual(['“Searching for mill pond.”', "“I can't look up mill pond. Try again in a moment.”"]);
});

test('a question that has been answered is not asked any more', async () => {
  const { holdLines } = await import('../../browser/voice/speech.ts');
  const letSpeak = holdLines();
  eyeCommand("he's not breathing");
  // The question about help is still waiting to be spoken when this call answers it. Were it
  // spoken afterwards, the driver would be asked about an SOS that has already started.
  eyeCommand('call 911');
  letSpeak();
  await vi.advanceTimersByTimeAsync(3000);
  expect(events).toEqual(['sosTrigger', SOS]);
});

test.each<[answer: string, ...happens: string[]]>([
  ['Boston', '“Searching for boston.”'],
  ['to the airport, please', '“Searching for the airport.”'],
  ['turn it up'],
  ['never mind'],
])('whoever is asked where they want to go says "%s"', async (answer, ...happens) => {
  // No route is active and the search page has no drive to start, so the Eye has to ask for a
  // destination. The replies then count as places only if they can be one: 'turn it up' must not
  // be searched for.
  provide(madeUp({ routeGet: () => ({ active: false }), searchStartDrive: () => false }));
  eyeCommand('start the drive');
  await vi.advanceTimersByTimeAsync(100);
  expect(events).toEqual(['“Tell me where you want to go.”']);
  eyeCommand(answer);
  await vi.advanceTimersByTimeAsync(100);
  expect(events.filter((event) => event.startsWith('“Searching'))).toEqual(happens);
});

test('a message that has just been sent is said to be sent when its writer wants it back', () => {
  vi.stubGlobal('KTEye', { hasJustSent: () => true });
  eyeCommand("no wait, don't send that");
  // Shows that a message sent a moment ago claims only words about itself: an order about the
  // route is still carried out as usual.
  eyeCommand('stop the route');
  expect(events).toEqual(['“Your message has already been sent.”', 'navStopRoute', '“Route ended.”']);
});

test.each([
  ['stop', 'stops reading'],
  ['Korvel, stop reading my messages', 'stops reading'],
  ["okay, that's enough", 'stops reading'],
  ["Korvel, don't read any more messages", 'stops reading'],
  ['not now', 'stops reading'],
  ['Korvel, next', 'skips'],
  ['skip this one', 'skips'],
  ['skip the rest', 'stops reading'],
  ['stop the route', 'navStopRoute'],
])('while messages are read "%s" %s', (said, happens) => {
  // While messages are read, short words such as 'stop' or 'next' are about the reading. A
  // sentence that names the route keeps its own meaning, as the last row shows.
  vi.stubGlobal('KTEye', { isReading: () => true, stopReading: note('stops reading'), skipMessage: note('skips') });
  eyeCommand(said);
  // Trimmed because the recorder leaves a space when it is called with an undefined argument.
  expect(events[0]?.trim()).toBe(happens);
});

test('a driver whose car broke down is led to what they need instead of help', async () => {
  eyeCommand('my car broke down');
  await vi.advanceTimersByTimeAsync(3000);
  events = [];
  // The no turns down what was asked before, and the rest of the same sentence is a new request
  // that must not be lost with it.
  eyeCommand('no, I need a tow truck');
  await vi.advanceTimersByTimeAsync(3000);
  expect(events).toEqual(['“Should I start a route to the nearest tow truck?”']);
});

test('a command closes the question before it', async () => {
  eyeCommand('I need gas');
  // `runCommand` drops an open question before it runs a command, unless the sentence is a
  // question itself. The yes below therefore has no offer of a gas station left to accept.
  eyeCommand('stop the route');
  events = [];
  eyeCommand('yes');
  await vi.advanceTimersByTimeAsync(3000);
  expect(events.filter((event) => event.startsWith('“Searching'))).toEqual([]);
});

test.each([true, false])('a choice between places leaves the map at once only for who is not guided (%s)', async (active) => {
  provide(madeUp({ routeGet: () => ({ active }) }));
  eyeCommand('find coffee');
  await vi.advanceTimersByTimeAsync(7000);
  // A driver without guidance gets the search page for the choice within these seconds; one who is
  // guided keeps the map and must ask for it.
  expect(events.includes('search page for coffee')).toBe(!active);
  // The no refuses the place that was named, and the yes after it accepts the search page. For the
  // guided driver this is the first time that it opens.
  eyeCommand('no');
  eyeCommand('yes');
  expect(events).toContain('search page for coffee');
  eyeCommand("I'm hungry");
  // The food offer in `makeOffer` shows the search screen only if no route is active, so this
  // follows the same rule by another path.
  expect(events.includes('screenShow search')).toBe(!active);
});

test.each(['never mind', 'wait, not that one'])('%s, just after setting out, is about that way', async (said) => {
  eyeCommand('take me to Mill Pond');
  await vi.advanceTimersByTimeAsync(7000);
  eyeCommand(said);
  // By now the route is running, so there is no search left to stop. Ending a route is asked about
  // first, as these words are too vague to do it at once.
  expect(events.at(-1)).toBe('“Should I end the route?”');
});

test('trusted contacts are known on the map page, too', () => {
  // An entry keeps name and number in one text, parted by '::'. The spoken line has the name
  // alone, with its capitals.
  localStorage.setItem('kt_trusted_contacts', JSON.stringify(['mary lee::6175550123']));
  eyeCommand('who are my trusted contacts');
  expect(events).toContain('“Your trusted contacts are: Mary Lee”');
});

test('a drive that is over has no next turn, whatever step it leaves behind', () => {
  // The page still returns its step for Canal Road. `nextTurn` ignores it because `active` is
  // exactly false, and with no words for a turn it answers that there is no route.
  provide(madeUp({ routeGet: () => ({ active: false }) }));
  eyeCommand('where do I turn next');
  expect(events[0]).toBe('“No active route. Set a destination first.”');
});

test('a muted Eye acts in silence', async () => {
  eyeCommand('mute');
  events = [];
  // An answer, a chat, another question and a report in a row: none may be spoken, but the report
  // must still open. Being muted takes away the voice, not the work.
  for (const said of ['how long to go', 'tell me a joke', 'what road is this', 'report pothole']) eyeCommand(said);
  await vi.advanceTimersByTimeAsync(9000);
  expect(events.filter((event) => event.startsWith('“'))).toEqual([]);
  expect(events).toContain('hazardOpen');
  // Who may be in danger is asked aloud.
  eyeCommand("I can't breathe");
  eyeCommand('yes, hurry');
  // The question about help and the line of the SOS break the silence. The last three events are
  // compared because the log also holds what was done in silence before.
  expect(events.slice(-3)).toEqual([HELP, 'sosTrigger', SOS]);
  eyeCommand('you can talk again');
  expect(events.at(-1)).toBe("“I'm back. How can I help?”");
});

test('an SOS closes the question before it, and the next word is about that alone', () => {
  // The cancel button can be found only while this is true, and a click sets it to false. The test
  // can thus read from it whether the SOS was really stopped, apart from what was said.
  let isCounting = false;
  const button = { click: () => void (isCounting = false) };
  Object.assign(document, { getElementById: (id: string) => (id === 'kt-sos-cancel' && isCounting ? button : null) });
  provide(madeUp({ sosTrigger: () => void (isCounting = true) }));
  eyeCommand('I want coffee');
  eyeCommand('help me');
  // Contains the very word that would stop the SOS but means the opposite, so the count must go
  // on.
  eyeCommand("don't cancel");
  expect(isCounting).toBe(true);
  eyeCommand('oh no, cancel');
  expect([isCounting, events.at(-1)]).toEqual([false, '“SOS cancelled.”']);
  events = [];
  // The offer of coffee was open when the SOS began. It must be closed for good, not wait behind
  // the SOS for this yes.
  eyeCommand('yes');
  expect(events.filter((event) => event.startsWith('“'))).toEqual([]);
});

test.each<[out: 'sending' | 'trying' | 'sent', said: string, ...happens: string[]]>([
  ['trying', 'cancel', 'SOS ends'],
  ['trying', 'Korvel, cancel the SOS', 'SOS ends'],
  ['trying', "we don't need help anymore", 'SOS ends'],
  ['trying', 'cancel the SOS and take me to the hospital', 'SOS ends', '“Searching for the hospital.”'],
  ['trying', 'never mind, take me to the hospital', '“Searching for the hospital.”', '“Found the hospital. Building your route now.”'],
  ['trying', 'cancel route', 'navStopRoute', '“Route ended.”'],
  ['trying', 'cancel navigation', 'navStopRoute', '“Route ended.”'],
  ['trying', 'stop', '“Should I end the route?”'],
  ['sending', 'stop', 'SOS ends'],
  ['sending', 'no wait, never mind', 'SOS ends'],
  ['sending', 'cancel route', 'navStopRoute', '“Route ended.”'],
  ['sent', 'cancel', '“Should I end the route?”'],
  ['sent', 'it was a false alarm', 'SOS ends'],
])('while an SOS is out (%s) "%s" is about that only if it can mean nothing else', async (sosOut, said, ...happens) => {
  // `sosOut` tells how far the SOS has come, and the text that `sosGiveUp` returns is spoken. The
  // state decides about a bare word: 'stop' ends an SOS that is 'sending' but asks about the route
  // when it is 'trying', and 'cancel' no longer reaches one that is 'sent'. Words that name the
  // SOS, or the route, keep their meaning.
  provide(madeUp({ sosOut: () => sosOut, sosGiveUp: () => (note('SOS ends')(), 'Done.') }));
  eyeCommand(said);
  await vi.advanceTimersByTimeAsync(1000);
  // The reply 'Done.' is left out, and only the first two events count, because some rows go on to
  // build a route. A row that expects one event still fails if a second comes.
  expect(events.filter((event) => event !== '“Done.”').slice(0, 2)).toEqual(happens);
});

test('"cancel" answers what is open before it ends an SOS that is still tried', () => {
  // Three things could be meant by 'cancel' here, one after the other: the messages being read,
  // the offer of gas, and the SOS. Each call may end just the nearest of them, so the SOS ends
  // with the third.
  provide(madeUp({ sosOut: () => 'trying', sosGiveUp: () => (note('SOS ends')(), 'Done.') }));
  vi.stubGlobal('KTEye', { isReading: () => true, stopReading: note('stops reading') });
  eyeCommand('cancel');
  vi.stubGlobal('KTEye', {});
  eyeCommand('I need gas');
  eyeCommand('cancel');
  expect(events[0]?.trim()).toBe('stops reading');
  expect(events).not.toContain('SOS ends');
  eyeCommand('cancel');
  expect(events).toContain('SOS ends');
});

test.each([
  ['help me with this', HELP],
  ['home', '“Should I start a route home?”'],
  ['cancel the trip to Paris', '“Should I end the route?”'],
  ['open the settings', '“Should I open the settings?”'],
  ['open my messages', '“Should I open your messages?”'],
  ['find me a beer', expect.stringMatching(/^“Should I start a route to /)],
])('"%s" that was only overheard asks first', async (said, question) => {
  const { heardAs } = await import('../../browser/voice/hearing.ts');
  // Overheard words may have been said to somebody else in the car. `readHeard` weakens a call for
  // help to a likely one and a destination to a wish, and `runCommand` asks before a command that
  // leaves the screen. The latter holds only while a route is active, as it is on this page.
  heardAs('overheard', () => eyeCommand(said));
  expect(events).toEqual([question]);
});

test('what was only overheard is done after a yes', async () => {
  const { heardAs } = await import('../../browser/voice/hearing.ts');
  heardAs('overheard', () => eyeCommand('open the settings'));
  // The reply was only overheard too, and a plain yes is enough for this question. The long wait
  // shows that the settings open once and that nothing is said or asked later.
  heardAs('overheard', () => eyeCommand('yes'));
  await vi.advanceTimersByTimeAsync(20_000);
  expect(events).toEqual(['“Should I open the settings?”', 'opens /korvel-tambo-shell/settings']);
});

test.each([
  ["Yes, I'm going to the coast", 'overheard', false],
  ['I think so', 'overheard', false],
  ['yes', 'overheard', true],
  ['I think so', 'called', true],
] as const)('who was only overheard and is asked about help says "%s" (%s): SOS %s', async (said, how, isStarted) => {
  const { heardAs } = await import('../../browser/voice/hearing.ts');
  heardAs('overheard', () => eyeCommand('he is not breathing'));
  // How the reply was heard matters as much as its words. Among passengers 'I think so' may belong
  // to another talk and starts nothing, while after a tap it counts; a bare yes counts when
  // overheard, but not one that goes on about the coast.
  heardAs(how, () => eyeCommand(said));
  expect(events.includes('sosTrigger')).toBe(isStarted);
});

test.each([
  ['cancel', true],
  ['yes, end it', true],
  ['absolutely not', false],
])('"%s" answers whether the route is to be ended', (said, isEnded) => {
  // Brings the question whether the route should be ended. 'cancel' is a yes to it, although the
  // same word would be a refusal of an offer.
  eyeCommand('cancel that');
  eyeCommand(said);
  expect(events.includes('navStopRoute')).toBe(isEnded);
});

/** Replies of the two services: an answer after some seconds, or an error. */
test.each<[name: string, chat: Reply, copilot: Reply, heard: string[]]>([
  ['the first of two answers is heard', { after: 0.5 }, { after: 1 }, ['“chat”']],
  ['a failure waits for the other answer', { status: 500 }, { after: 1 }, ['“copilot”']],
  ['an error is no answer', { refuses: true }, { refuses: true }, ['“I hear you, but I could not get a response right now.”']],
  ['no connection is said once', 'offline', 'offline', ['“My connection to the brain is not ready yet.”']],
  ['who has to wait hears so', { after: 3 }, { after: 4 }, ['“Give me one second.”', '“chat”']],
  [
    'and hears when nothing comes',
    { after: 60 },
    { after: 60 },
    ['“Give me one second.”', '“I hear you, but I could not get a response right now.”'],
  ],
])('%s', async (_name, chat, copilot, heard) => {
  vi.stubGlobal('fetch', async (address: string) => {
    // Whatever doesn't end in 'chat' gets the reply meant for copilot. The reply bears the name of
    // its service, so the log tells whose answer was heard.
    const [name, reply] = address.endsWith('chat') ? (['chat', chat] as const) : (['copilot', copilot] as const);
    // A browser's `fetch` rejects with a TypeError when there is no connection, whereas an error
    // status still resolves. The two need different lines, so they are kept apart here.
    if (reply === 'offline') throw new TypeError('Failed to fetch');
    await new Promise((resolve) => setTimeout(resolve, (reply.after ?? 0) * 1000));
    // A refusal comes with status 200 and is recognisable only by `ok: false`. Its message must
    // not be read to the driver as if it were an answer.
    const body = reply.refuses ? { ok: false, message: 'Database exploded' } : { ok: true, reply: name };
    return new Response(JSON.stringify(body), { status: reply.status ?? 200 });
  });
  eyeCommand('tell me a joke');
  // Long enough for the Eye to give up waiting, and far shorter than the 60 seconds of the last
  // row, whose replies must not be needed. An answer after one second comes without a word before
  // it, one after three seconds is preceded by the request for patience.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(events).toEqual(heard);
});
