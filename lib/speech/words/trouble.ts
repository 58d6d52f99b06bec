/** What people say who need help. Of each word one form is enough: "bleed" also stands for "bled" and "bleeding". */
export const TROUBLE = {
  /** Who and what is called for. */
  rescue: `
    ambulance, air ambulance, paramedic, medic, police, cop, police officer, sheriff, highway patrol, state trooper, fire brigade, fire department,
    fire service, fire truck, fire engine, firefighter, fireman, firemen, coast guard, coastguard, mountain rescue, rescue, rescue team,
    rescue crew, rescue helicopter, emergency, emergency service, emergency number, emergency operator, emergency crew, emergency call,
    emergency contact, emergency help, medical help, medical assistance, medical attention, medical aid, first aid, authorities, sos, sos call,
    mayday, 911, poison control, suicide hotline, 999, 112, ambulance service, police department`,
  /** Who has been called, or is there. */
  rescuers: `{rescue}, help, doctor, paramedics, medics, ambulances, cops, police officers, firefighters, doctors`,
  /** They come as well, but are also called for less. */
  helper: `help, roadside assistance, breakdown service, roadside help, doctor, assistance, helicopter, rescuing, someone, somebody, anyone, anybody`,
  /** Enough to say. */
  cry: `
    sos, sos call, mayday, ambulance, mountain rescue, get me out, get us out, let me out, let us out, emergency contact, need help, need police,
    medical emergency, fire brigade, fire department, fire service, paramedic, emergency service`,
  calls: `
    call, ring, phone, dial, get, send, contact, connect, put through, alert, notify, tell, fetch, ask for, request, bring, give, get hold of,
    start, trigger, activate, press, reach, summon, make, put me through, put us through, rush`,
  needs: `need, want, have to have, beg for`,
  /** What is said around a call, and changes nothing. */
  urging: `
    please, quick, quickly, hurry, fast, immediately, urgent, urgently, now, here, away, me, us, for me, straight away, god, jesus, christ, oh,
    emergency, right, right here, asap, at once, to my location, location, where, just, in, on, line, signal, alert, out, at, need, over, listen,
    as, soon, possible, for, love god, sake, dear, lord, heaven, goodness, desperately, real, medical, life, hey, there, back, this is, how, from,
    button, threatening`,
  hospital: `hospital, surgeon, oxygen, insulin, surgery`,
  accident: `accident, crash, wreck, collision, pile up, pileup, roll over, roll down, spin out, skid, rear end`,
  crime: `robbery, shooting, murder, kidnapping, assault, stabbing, crime, break in, carjacking, emergency, attack, theft`,
  /** "There is …" */
  disaster: `
    explosion, shooting, shootout, bomb, riot, body in road, body on road, flame, smoke, fire, burglar, gunman, dead body, man down, emergency,
    gunshot, avalanche, landslide, earthquake, wildfire, flood, knife, gun, fight in road, people hurt, accident, crash, wreck, collision, shooter,
    kidnapping, stabbing, body by road, body lie, sinkhole, mudslide, gas leak, chemical spill, power line, live wire`,
  person: `
    {relative}, he, she, they, someone, somebody, people, everybody, man, guy, bloke, woman, lady, person, boy, girl, lad, chap, driver, pedestrian,
    cyclist, biker, motorcyclist, rider, worker, stranger, teenager, toddler, newborn, mum, gran, granny, nan, grandad, mate, auntie, cousin,
    nephew, niece, neighbor, neighbour, ex, fiance, fiancee, colleague, coworker, boss, little one, twin, couple, stepdad, stepmom, mommy, daddy,
    passenger, officer, skier, climber, hiker, swimmer, farmer, patient, teen, granddaughter, grandson, grandchild, wife, fella, dude, pal`,
  sufferer: `i, we, {person}`,
  /** Friends follow each other's cars. */
  pursuer: `
    he, she, they, someone, somebody, people, man, guy, bloke, woman, lady, person, boy, lad, driver, biker, stranger, idiot, maniac, ex, gang,
    thief, gunman, drunk, mob, car, truck, van, suv, jeep, pickup, bike, motorcycle, motorbike, taxi, cab, lorry`,
  victim: `me, us, him, her, them, {person}`,
  attacker: `
    {person}, idiot, maniac, gang, thief, robber, burglar, gunman, drunk, mob, crowd, car, truck, van, dog, bear, animal, bull, horse, snake, swarm,
    pack, deer, moose, bike, motorcycle, train, bus, lorry, taxi, cab, driver`,
  stranger: `someone, somebody, they, stranger, man, guy`,
  /** Whoever is or does these needs help, … */
  stricken: `
    hurt, injure, wound, bleed, unconscious, unresponsive, choke, suffocate, dizzy, faint, floppy, limp, convulse, slump, collapse, pass out,
    black out, keel over, hyperventilate, in pain, agony, overdose, electrocute, seizure, stroke, heart attack, asthma attack, panic attack,
    chest pain, convulsion, concussion, contraction, miscarriage, allergic reaction, kidnap, abduct, carjack, strand, upside down, underwater,
    under water, danger, run over, wheeze, throw from, throw out, frostbite, hypothermia, hypothermic, heatstroke, go blue, go grey, go gray,
    go pale, go purple, pale, drowning, throw up blood, cough blood, vomit blood, stop respond, stop move, lose consciousness, lose blood, foam,
    slur, in ditch, in river, in lake, in flood, in shock, lock in, lock out, burn alive, pinned, trapped, buried in snow, freeze to death,
    cough up blood, lot blood, fall out, fall through, drunk driving, stop talking, burn up, go stiff, lot pain, much pain, fall down,
    medical emergency, in coma, under attack, dying, sinking, heat exhaustion, head injury, lock inside, snake bite, lifeless, out cold,
    stuck inside, stuck under, having fit, having baby, having attack, having reaction, having miscarriage, having seizure, gasp, gag, go numb,
    snow in, short breath, see double, surround`,
  symptom: `vomit, bleed, shake, cough, shiver, throw up, choke, jerk, convulse, hurt`,
  /** Said of nobody who is well, whoever that is: "Bill is having a heart attack" */
  dire: `unconscious, unresponsive, choke, heart attack, having heart attack, having stroke, having seizure`,
  /** … and so does whoever these were done to, … */
  harmed: `
    shoot, stab, rob, mug, attack, rape, hit, bitten, sting, beat, threaten, follow, chase, poison, crush, rear end, crash into, run off road,
    spike, stalk, t bone, electrocute, knock out, bury, assault, push, ambush, carjack, taken hostage, strangle, punch, maul, burned, hold against,
    knock down, knock over, sweep away`,
  hardly: `trouble, difficulty, hard, struggle, fight`,
  /** … and who does not do these, … */
  vital: `breath, respond, wake, pulse, conscious, responsive, react, stop bleed`,
  /** … can not, … */
  able: `
    move, get out, get up, stand up, walk, keep car straight, speak proper, brake, slow down, stop car, stop truck, calm down, lift arm,
    see anything, see straight, see clear, feel leg, feel arm, feel face, feel side, keep eye open, stay awake, get air, get enough air, undo,
    steer, drive, find way out, open door, stop it, feel anything, swallow, control, unlock, pull over, see road`,
  moves: `move, get up, stand up, answer me, open eye, make sense`,
  /** "I don't feel …" */
  well: `well, good, right, okay, ok, safe`,
  /** "I feel …" */
  unwell: `weak, weird, strange, funny, odd, shaky, faint, dizzy, numb`,
  /** What the world is to somebody who is about to faint, or to go blind. */
  sight: `everything, vision, sight, eyesight, head`,
  blurred: `spin, blurry, blur, go black, go dark, go white, fade, swim`,
  body: `
    head, neck, spine, leg, arm, hand, foot, finger, thumb, toe, knee, elbow, wrist, ankle, hip, shoulder, face, eye, ear, nose, mouth, throat,
    tongue, jaw, chest, lung, rib, stomach, belly, tummy, skin, lip, skull, pelvis, bone, collarbone, forehead, vision, back, eyesight, sight`,
  /** "My … is …" */
  broken: `
    break, cut, swell, crush, bleed, numb, stuck, bend, close up, blue, caught, split, twist, dislocate, go black, blurry, fracture, purple, sever,
    injure, out of place, smash, trapped, droop, droopy, roll back, skip, race, fall off, tear off, stick out, go dark, fade, snap, shatter, rip,
    gash, dangle, hang off, burned, pinned, tingle, slam, pop out`,
  core: `chest, heart, eye`,
  sore: `hurt, pain, tight, race, pound, stop, beat fast, skip, burn`,
  limb: `
    head, neck, back, leg, arm, artery, vein, wrist, ankle, hip, shoulder, hand, foot, knee, face, skull, stomach, nose, jaw, elbow, chest`,
  /** "She … her …" */
  breaks: `
    break, cut, burn, crush, bang, hit, dislocate, injure, smash, trap, bleed from, sever, slice, snap, shatter, gash, slam, scald, twist, crack,
    burned`,
  splinter: `glass, metal, nail, bone, piece, hook, sting, knife`,
  inside: `in {body}, stick out, in throat`,
  machine: `
    car, truck, lorry, van, bus, minibus, vehicle, trailer, caravan, motorbike, motorcycle, bike, scooter, taxi, cab, tanker, tractor, engine,
    train, motor, boat, coach, camper, rv, semi, suv, jeep, plane, helicopter, hood, bonnet, dashboard, dash, tire, seat, trunk, boot`,
  building: `
    house, building, forest, field, tree, grass, hill, tunnel, road, petrol station, gas station, flat, apartment, bridge`,
  ablaze: `
    on fire, burn, flame, alight, ablaze, explode, blow up, smoke, spark, overheat, caught fire, collapse, cave in, fall down, come down, wash away`,
  wrecked: `
    crash, flood, flip, roll over, overturn, tip over, skid, spin, slide, sink, float, jackknife, hang, upside down, underwater, plunge, go under,
    in water, in ditch, in river, in lake, in flood, on roof, on side, on tracks, fill with, stall, stuck, break down, cut out, speed up, go over,
    by itself, fishtail, swing, roll away, roll back, roll toward, roll backwards, roll down, drift, teeter, over edge, over cliff, leak, on top,
    plow, plough, swerve, smash, trapped, dead, collide, sweep off, sweep away, wash away, crush, catch fire, sinking, aquaplane, hydroplane,
    overheat, pile up, totaled, roll into, out of control`,
  stops: `stop, slow, steer, brake, respond, react, turn off, switch off, move`,
  controls: `brake, steering, pedal, accelerator, throttle, handbrake, cruise control`,
  part: `{controls}, wheel, tire, door, seat belt, seatbelt, windscreen, windshield, bonnet, hood`,
  fails: `
    fail, dead, stop, quit, break, come off, blow, burst, jam, stuck, lock, loose, give out, slip, smash, shatter, cut out, floor, fall off, stiff,
    soft, wobble, snap, explode, collapse, pack up, catch fire`,
  works: `work, respond, react, steer, stop, brake, slow, hold, turn, open, undo, unlock, switch off, come off, go down, start`,
  hits: `
    hit, run over, run into, drive into, drive off, go off, go over, go through, go into, fall in, fall off, fall down, fall through, slam, smash,
    slide in, slide on, slide off, slide down, crash, spin, skid, swerve, plunge, roll down, roll in, roll off, strike, knock, collide, rear end,
    plow, plough, ram, come off, come through, come down, land, fall on, on top, head for, lose control, clip, run down, hang, dangle, jump off,
    stuck in, stuck on, aquaplane, hydroplane, veer, drive through, slip off, slip into, fly through, fly off, bump into`,
  obstacle: `
    ditch, river, lake, cliff, edge, tree, wall, pole, barrier, guardrail, fence, canal, ravine, ocean, sea, embankment, sinkhole, flood, bridge,
    road, street, pavement, sidewalk, highway, motorway, freeway, fast lane, railing, tracks, train track, railroad track, pier, dock, quay,
    crossing, snow, mud, sand, deer, moose, elk, cow, horse, animal, sheep, bike, motorbike, motorcycle, bus, truck, lorry, car, hillside,
    windscreen, windshield, railroad, railway, cyclist, pedestrian, ice, curb, kerb, pillar, post, traffic light, rock, boulder`,
  attacks: `
    attack, threaten, hit, slap, punch, kick, rob, stab, strangle, choke, rape, assault, beat, kidnap, abduct, ram, smash, surround, grab, drag,
    shoot at, fire at, hurt, run off road, run into, run over, crash into, slam into, rear end, knock down, mug, harass, force, maul, pin, ambush,
    knock over, run down, run in, fall on, crush, roll over, trap, shatter, bump, sideswipe, clip, t bone, break in, strike`,
  /** Harmless once they are over. */
  pursues: `
    {attacks}, stalk, touch, kill, bang, pound, break into, get into, open, tail, scream at, push, slash, throw, break window, drag, steal, shoot,
    chase, snatch, tailgate, harass, yell at, shout at, smash, kick, threaten, tie, come at, come toward`,
  /** They bite. */
  beast: `dog, snake, animal, horse, bear, shark, spider`,
  missile: `brick, rock, stone, bottle, something`,
  /** What is turned up, and down, and opened, by who only wants to feel better. */
  climate: `
    window, windows, sunroof, roof, heat, heater, heating, air, air conditioning, air conditioner, air con, aircon, ac, a/c, a c, fan, vent, vents,
    seat heater, seat warmer, temperature`,
  /** Of the air in a car, these are said by whoever is too warm or too cold. */
  discomfort: `freeze to death, suffocate, burn up, dying, roast, boil, overheat, faint, pass out`,
  /** What people do to each other. */
  violence: `
    stalk, threaten, hit, punch, kick, beat, choke, strangle, hurt, kill, stab, shoot, grab, rob, mug, kidnap, abduct, attack, assault, rape`,
  weapon: `gun, knife, knives, weapon, rifle, pistol, baseball bat, hammer, axe, machete, bomb, shotgun`,
  takes: `take, snatch, grab, steal`,
  belongings: `purse, bag, handbag, car, truck, van, phone, {relative}`,
  refuge: `in trunk, in boot, in house, in garage, back seat`,
  free: `let me out, let us out, let her out, let him out, let them out, let us go, leave me alone, leave us alone`,
  swallows: `take all, swallow, drink, overdose, eat`,
  dose: `
    pill, tablet, bleach, poison, battery, antifreeze, insulin, too many, poisonous, chemical, detergent, cleaning fluid, cleaner, gasoline, petrol,
    coin, magnet`,
  medicine: `insulin, oxygen, oxygen tank, inhaler, puffer, epipen, medication, narcan, defibrillator`,
  harm: `
    fire, flame, smoke, flood, water, tide, gas, petrol, fuel, fumes, chemical, tornado, avalanche, landslide, mudslide, wildfire, power line,
    cable, train, tree, rock, river, blood, lightning, earthquake, bear, snake, wire, wave, acid, exhaust, sparks, ice, sewage`,
  comes: `
    come in, come down, come through, come out, come at, come toward, come up, rise, pour, leak, fill, surround, spread, sweep, carry, bury,
    get close, closer, everywhere, all over, strike, hit, come from, bite, spark, gush, block, fly`,
  lonely: `
    fast lane, motorway, freeway, highway, hard shoulder, tunnel, level crossing, railway, railroad, bridge, desert, blizzard, middle of nowhere,
    snow, snowdrift, snowbank, junction, wood, forest, mountain, mud, sand, ditch, embankment, water, river, flood`,
  stuck: `stuck, break down, strand, stop, stall, die, lost, run out, block, trapped, buried`,
  lies: `lie, sit, wander, crawl, unconscious, trapped, stuck, run`,
  lost: `missing, disappear, vanish, wander off`,
  /** Nobody says these of what is happening now, unless it is bad. */
  alarm: `
    unconscious, unresponsive, cardiac arrest, overdose, gunshot, shots fired, gunman, hostage, gunpoint, knifepoint, carjack, explosion, jackknife,
    hit and run, pileup, pile up, airbag, wrong side of road, drunk driver, driver drunk, driver asleep, asleep at wheel, kill myself, hurt myself,
    end life, feel like end it, suicidal, life in danger, blood everywhere, much blood, many blood, cover in blood, turn blue, stop breath,
    go blind, slump over, slur speech, speech slur, clutch chest, low sugar, sugar low, sugar drop, too many pill, wrong medicine, wrong medication,
    wrong pill, anaphylactic, defibrillator, carbon monoxide, {birth}`,
  birth: `water break, contraction, give birth, in labor, baby head`,
  /** They lie on the road when they go down. */
  rider: `motorcycle, motorbike, bike, scooter, motorcyclist, cyclist, biker, rider, plane, helicopter`,
  /** They can't let themselves out. */
  helpless: `baby, toddler, newborn, kid, child, little one, son, daughter, dog`,
  /** Said by whoever needs no help, of themselves and of others, … */
  unharmed: `
    fine, good, okay, ok, alright, all right, safe, better, joking, kidding, teasing, teasing me, tickling me, playing, playing around, wrestling,
    fooling around, messing around, goofing around, pretending, acting, singing, talking, chatting, laughing, laughing too hard,
    laughing so hard`,
  /** … of what they feel, … */
  slight: `tired, sore, stiff, shaken, shaken up, out of breath, winded, bruised, carsick, nervous, startled, overheated`,
  /** … and of what they have. */
  remedy: `
    spare, spare tire, jack, pump, tool, tools, kit, first aid kit, extinguisher, fire extinguisher, jumper cables, charger, ride, insurance, triple a,
    aaa`,
  /** Whoever speaks of these, anywhere in what they say, tells of nothing that has just happened here. */
  fiction: `
    referee, ref, bad guy, bad guys, penalty, quarterback, goalkeeper, striker, episode, novel, plot, character, playlist, my dream, a dream, last summer, last winter,
    last spring, last fall, last year, years ago, when i was, as a child, as a kid`,
  /** "Let me out here" */
  alighting: `here, right here, over here, there, over there, at, by, near, on, in front`,
  /** Beside these, trouble is a figure of speech, seen or played, or somebody's plan or habit. */
  figure: `
    {fiction}, {shown}, {played}, {business}, {saying}, {planned}, {worn}, you, your, if, when, would, almost, nearly, laugh, laughing, hilarious,
    ahead, police station, fire station, emergency room, police report, fire truck, fire engine, fire door, fire exit, alarm clock, drill, campfire,
    barbecue, stuffy, my seat`,
  shown: `
    movie, film, cartoon, documentary, show, story, book, news, newspaper, papers, song, joke, scene, series, character, episode, tv, watch,
    watching, video, photo, picture, warning, part where, bit where, scene where, one where, online, computer, laptop, app, internet, website,
    server, messages, emails, instagram, facebook, twitter, tiktok, youtube, snapchat`,
  played: `
    games, in {the} game, video game, played, season, team, player, players, match, goal, coach, half time, halftime, nil, beat {victim} at`,
  business: `in work, money, debt, exam, homework, paperwork, bill, price, sale, calories`,
  saying: `
    dying for, dying to, of hunger, of thirst, of boredom, of embarrassment, of curiosity, killing me, killing us, under pressure, scared of,
    crush on, hungry, starving, gun license, collects, dead wrong, dead right, dead serious, dead tired, dead set, dead to, break a leg,
    is the bomb, shaking his head, shaking her head, shaking hands, passed a, passed an, old friend, this cold, my cold, report of, remember,
    about it, about that`,
  planned: `
    tomorrow, weekend, always, usually, often, sometimes, in january, in february, in march, in april, in may, in june, in july, in august,
    in september, in october, in november, in december`,
  worn: `in these, in {the} dress, in {the} suit, in {the} shirt, in {the} hat, in {the} jacket, in {the} jumper, these boots, these shoes`,
  /** With joy, too, one trembles and gasps for air. */
  joy: `funny, hilarious, exciting, excited, amazing, cute, laughing, love this, love it, love that`,
  /** Who knows what they have needs no ambulance for feeling weak. */
  ailment: `a cold, the flu, flu, a headache, a cough, cramps, a hangover, hungover, carsick, hay fever, allergies, a stomach bug`,
  /** What is told with these is over, or hearsay, unless somebody "is" or "can't" now. */
  over: `
    {anotherDay}, did, was, were, had, used, last, yesterday, ago, morning, once, never, finally, weeks, months, years, eighties, nineties, back in,
    said, says, told, heard, read, learned, learnt, noticed, just saw, {pronoun} saw, should, ought, might, may, must`,
};

/** Small words that tell how the next one is meant. */
export const MARKS = {
  not: `not, no, never, nobody, without, barely, hardly, cannot`,
  cannot: `cannot, barely, hardly`,
  badly: `bad, badly, terrible, terribly, severe, severely, horrible, horribly, awful, unbearable, unbearably, excruciating`,
  mine: `my, our`,
  passive: `been, being, got, getting, was, were`,
  ongoing: `is, are, am, be, been, has, have, keep, keeps, kept, try, tries, trying, tried, wants, just, had`,
};

/** They may stand between any others. */
export const BETWEEN = `
  the, a, an, of, to, his, her, their, its, really, so, very, badly, totally, completely, right, now, still, with, this, that, any, already,
  only, also, even, and, for, all, pretty, quite, about, do, does, can, could, will, one,
  bad, terrible, severe, serious, huge, massive, horrible, awful, major, big`;

/** Words that change more than their end, behind what is left of them. */
export const FORMS = `
  bleed bled, eat ate eaten, tracks, care cares, earring earrings, plane planes, cute, fal fall fell fallen falling falls,
  break broke broken breaks, tak take took taken, steal stole stolen, run ran, driv drive drove driven, go went gone goes going,
  los lose lost loses losing, sweep swept, blow blew blown, shoot shot, swel swell swollen, throw threw thrown, com come came, slid slide,
  strike struck, sink sank sunk, spin spun, freez freeze froze frozen, wak wake woke woken, burned burnt, sting stung, di die died dies, keep kept,
  hold held, feel felt, beat beaten, bend bent, drink drank, lie lying laying lain, tir tire tyre tires tyres, labor labour, toward towards,
  in into, on onto, child children, man men, woman women, foot feet, fly flew flown, us, bus, gas, dying, drowning, sinking, trapped, pinned,
  missing, having, tired, armed`;
