/** What people say who need help. */
export const TROUBLE = {
  /** Who and what is called for. */
  rescue: `
    help, somebody to help, somebody to help {me}, someone to help, someone to help {me}, emergency assistance,
    emergency help, immediate help, medical assistance, medical aid, somebody, someone, an ambulance, ambulance, a doctor,
    a medic, paramedics, a paramedic, the police, police, the cops, the fire department, emergency services,
    the emergency services, an emergency crew, medical help, medical attention, first aid, rescue, sos, 911, 112, 999,
    nine one one, {my} emergency contact, {my} emergency contacts, emergency, the paramedics, the ambulance, the fire brigade,
    the firefighters, firefighters, the coast guard`,
  urgent: `urgent, immediate, medical, emergency, real, serious, life threatening`,
  who: `{passerby}, stranger, somebody, someone, car, truck, people`,
  passerby: `
    man, guy, woman, lady, person, kid, child, boy, girl, baby, driver, passenger, pedestrian, cyclist, biker, motorcyclist,
    worker, old man, old woman, old lady, little boy, little girl`,
  sufferer: `
    i, we, he, she, they, mom, dad, grandma, grandpa, someone, somebody, everyone, people, {my} {relative}, the {relative},
    a {relative}, the other driver, the {passerby}, a {passerby}, an {passerby}, this {passerby}, that {passerby},
    some {passerby}, two people`,
  attacker: `
    he, she, they, {my} {relative}, someone, somebody, people, that man, that guy, that woman, a man, a woman, a guy,
    this man, this guy, some man, some guy, a stranger, a car, another car, the other car, a truck, another driver,
    the car behind {me}, the guy behind {me}, the driver behind {me}, the man behind {me}`,
  limb: `head, neck, back, leg, legs, arm, arms, hand, hands, stomach, ribs, rib, wrist, ankle, hip, shoulder, face, body`,
  body: `{limb}, chest, heart`,
  attack: `
    heart attack, stroke, seizure, asthma attack, allergic reaction, panic attack, contractions, convulsions,
    medical emergency, concussion, chest pain, chest pains, trouble breathing, difficulty breathing, a hard time breathing,
    baby, miscarriage, overdose, severe pain, terrible pain, hypothermia, heat stroke, heatstroke, low blood sugar, fit,
    epileptic fit`,
  accident: `accident, crash, wreck, collision`,
  /** "He is …" */
  hurt: `
    hurt, injured, wounded, bleeding, bleeding out, bleeding to death, unconscious, dying, choking, suffocating, drowning,
    trapped, stranded, unresponsive, dizzy, burning, in danger, in trouble, in pain, in labor, in shock, passing out,
    losing consciousness, losing blood, going to faint, going to pass out, going to be sick, stuck in {the} ditch,
    stuck in {the} snow, stuck in {the} flood, stuck in {the} water, locked in {the} car, going into shock,
    stuck in {the} mud, about to faint, about to pass out, going into labor, going to die, feeling sick, feeling faint,
    feeling dizzy, sinking, lost and scared, stuck in the car, stuck in here, dead, convulsing, seizing, fainting,
    choking on something, throwing up blood, vomiting blood, coughing up blood, turning blue, blue, pale, very pale,
    going blue, barely breathing, barely conscious, slurring, having contractions, gasping, gasping for air, short of breath,
    in critical condition, freezing to death, pinned, pinned under {the} car, {wrecked}, missing`,
  /** "We are …", "the car is …" */
  wrecked: `
    upside down, under water, underwater, in the water, in a ditch, in the ditch, in the river, in the lake, over the edge,
    hanging over the edge, hanging off the bridge, hanging off the road, hanging off the cliff, on its roof, on its side,
    on the railroad tracks, on the train tracks, on the tracks, stuck on the tracks, stuck on the railroad tracks,
    stuck on the train tracks`,
  /** "She was …" */
  harmed: `
    hurt, harassed, injured, shot, shot at, stabbed, robbed, attacked, hit, hit by {the} car, hit by {the} truck, rear ended,
    rear-ended, run over, run off the road, followed, chased, carjacked, kidnapped, threatened, beaten up, assaulted,
    knocked out, burned`,
  /** "He is not …", "I can not …" */
  alive: `
    breathing, responding, responsive, conscious, moving, waking up, safe, ok, okay, well, all right, alright, feeling well,
    feeling good, feeling right, feeling okay, breathe, move, respond, wake up, get up, get out, feel well, feel good,
    feel safe, feel right, feel {my} {body}, move {my} {body}, steer, brake, slow down, feel {my} face, have a pulse, see,
    see anything, see straight, stop, stop the car, stop the bleeding, swim, swallow, speak, wake him up, wake her up,
    wake them up, wake {my} {relative} up, get him to wake up, get her to wake up, find a pulse, feel a pulse, answering,
    answering {me}, answer {me}, reacting, react, making sense, making any sense, open the door, open the doors, stay awake,
    keep {my} eyes open, get him out, get her out, get them out, get off the tracks, get air, get any air, respond to {me}`,
  /** What happened a moment ago. */
  collapsed: `
    passed out, fell asleep, collapsed, fainted, fell, ran over {the} {obstacle}, blacked out, crashed, stopped breathing,
    overdosed, rolled over, flipped over, flipped, overturned, spun out, lost control, lost consciousness, fell unconscious,
    crashed {the} car, wrecked {the} car, totaled {the} car, went off the road, ran off the road, slid off the road,
    drove off the road, took too many pills, went into labor, hit {my} head, hit his head, hit her head, swallowed something,
    stopped responding, stopped moving, got electrocuted, ran {passerby} over, ran someone over, ran somebody over`,
  /** "Somebody is … me" */
  attacking: `
    following, chasing, attacking, shooting at, threatening, hitting, beating, stalking, robbing, hurting, choking, harassing,
    strangling, grabbing, kidnapping, holding`,
  obstacle: `
    ditch, tree, dog, animal, road, highway, cliff, bridge, water, wall, pole, river, lake, guardrail, fence, pedestrian,
    person, man, woman, cyclist, biker, child, kid, someone, somebody, deer, car, truck, house, moose, elk, cow, horse, bear,
    bus, motorcycle, bike, train`,
  /** "Somebody … me" */
  attacks: `
    hit, crashed into, ran into, slammed into, rear ended, rear-ended, bumped into, attacked, threatened, shot, stabbed,
    robbed, is {attacking}, are {attacking}, has been {attacking}, have been {attacking}, been {attacking}, keeps {attacking},
    keep {attacking}, tried to {assault}, is trying to {assault}, are trying to {assault}, keeps trying to {assault},
    wants to {assault}, is going to {assault}, is threatening to {assault}, punched, slapped, kicked, grabbed, choked`,
  /** "Somebody is trying to … me" */
  assault: `kill, rob, hurt, shoot, stab, attack, hit, kidnap, grab, rape, ram, run over, drag, strangle, beat`,
  weapon: `gun, guns, knife, knives, weapon, weapons, rifle, pistol`,
  machine: `
    {the} car, {the} truck, {the} van, {the} vehicle, {the} engine, {the} hood, {the} motor, {the} bus, {the} motorcycle,
    {the} trunk, {the} battery, {the} dashboard, {the} house, {the} building, {the} trailer, {the} rv, {the} tank, {the} tire,
    {the} seat, {the} trees, {the} field, {the} forest, {the} tunnel`,
  controls: `{the} brakes, {the} brake, {the} steering, {the} steering wheel, {the} gas pedal, {the} accelerator`,
  /** "The car is …" */
  ablaze: `
    on fire, burning, in flames, sinking, filling with water, filling up with water, about to explode, going to explode,
    smoking, overheating, going under, going over, rolling over, {wrecked}`,
  /** "The brakes …" */
  fails: `
    failed, went out, gave out, are gone, is gone, are out, is stuck, are stuck, is jammed, stopped working, quit working,
    is not working, are not working, do not work, does not work, will not work, are failing, is locked up, locked up,
    will not stop, is locked, are locked`,
  /** "There is …" */
  harm: `
    emergency, fire, flames, blood, smoke, explosion, shooting, shooter, gunman, gunshots, bomb, gas leak, gas smell, body,
    dead body, fight, water coming in, tornado`,
  /** What people say in their fright, before they call for help … */
  gasp: `{greeting}, god, my god, dear god, jesus, jesus christ, quick, hurry, hurry up, come quick`,
  /** … or tell of what happened. */
  fright: `
    {gasp}, look, help, help me, help us, stop, i am scared, what do i do, what do we do, what should i do, what should we do,
    i do not know what to do, something is wrong, {we} need help, {we} feel like, it looks like, looks like, this is bad,
    i swear`,
  /** Nobody says these of what is happening now, unless it is bad: somebody is ill or hurt, … */
  illness: `
    heart is racing, wrong with {my} heart, {my} chest, his chest, her chest, {my} {body} hurts {bad}, hurts so bad,
    hurts really bad, in pain, much pain, bleeding, bleed, losing blood, of blood, much blood, blood everywhere,
    coughing blood, bled, wound, injured, wounded, unconscious, not conscious, lost consciousness, unresponsive,
    not responding, not waking up, will not respond, will not wake up, passed out, passing out, pass out, fainted, fainting,
    collapsed, slumped, limp, blacking out, blacked out, not breathing, stopped breathing, trouble breathing, can not breathe,
    catch {my} breath, catch his breath, catch her breath, short of breath, gasping, wheezing, choking, suffocating, drowning,
    no pulse, a pulse, cpr, inhaler, turning blue, lips are blue, heart attack, seizure, seizing, convulsing, convulsions,
    foaming, stroke, drooping, slurred, slurring, disoriented, hallucinating, hyperventilating, palpitations, concussion,
    overdose, overdosed, overdosing, poison, poisoned, drugged, allergic reaction, anaphylactic, is allergic, am allergic,
    epipen, stung, bitten, swelling, swollen, insulin, blood sugar, am diabetic, is diabetic, high fever, burning up, numb,
    tingling, blurry, can not feel, can not walk, can not get up, can not think straight, can not see straight, water broke,
    contractions, in labor, have the baby, having the baby, is dying, going to die, electrocuted, fractured, dislocated,
    burned myself, fell from, fell down the stairs, hit his head, hit her head, hit {my} head, suicide, suicidal, kill myself,
    kill himself, kill herself, about to jump, end my life, end it all, too many pills, all my pills, all his pills,
    all her pills, fell out of, is not moving, eyes rolled back, rolled back, hemorrhaging, miscarrying, ruptured,
    cardiac arrest, aneurysm, anaphylaxis, heat exhaustion, sliced {my}, severed, deep cut, deep gash, sticking out of,
    paralyzed, hand open, leg open, arm open, head open, beating so fast, beating too fast, beating really fast,
    barely breathe, hardly breathe, hard to breathe, barely awake, carbon monoxide, fumes, breathing hard, breathing fast,
    feel terrible, feel awful, need sugar, need my medication, need my pills, an epileptic, out of {my} medication,
    out of his medication, out of her medication, out of {my} insulin, chest is hurting, chest hurts, antifreeze, bleach,
    is shaking, keeps fainting, keeps passing out, bottle of pills, can not wake, trouble speaking, trouble swallowing,
    trouble moving, trouble seeing, hold the wheel, see the road, stopped talking`,
  /** … has had an accident, … */
  mishap: `
    hit a {obstacle}, off the road, off the bridge, off a bridge, off a cliff, off the cliff, ditch, down the hill,
    upside down, rolled the car, rolled over, skidded, spun out, totaled, collided, just crashed, that crash, the crash,
    crashed into, rear ended, rear-ended, been hit, ran him over, ran her over, run over by, hit and run, crushed, pinned,
    trapped, locked in, locked inside, hot car, can not get out, can not open the door, can not open the doors,
    can not stop the car, brakes failed, airbag, airbags, flames, caught fire, car is burning, something burning,
    filling up with, explosion, exploded, gas leak, smell gas, underwater, floating away, swept away, water is rising,
    on the tracks, into {the} tree, into {the} wall, into {the} river, into {the} lake, into {the} pole, into {the} guardrail,
    hit the guardrail, tree fell on {the} car, tree fell on {the} truck, tree fell on {the} house, car in the river, car in the lake, stuck in the flood, tipped over, smashed into,
    slammed into, plowed into, rammed, ramming, hydroplaned, avalanche, mudslide, landslide, struck by lightning, wildfire,
    gas leaking, leaking gas, fuel leaking, leaking fuel, stuck under, fell on {me}, fell on {my} {relative}, fell on him,
    fell on her, lost in the woods, lost in the mountains, lost in the desert, lost in the forest, water coming in,
    water is coming in, on {my} leg, on {my} arm, in a flood, going to crash, coming at us, coming right at us,
    coming straight at us, railway crossing, railroad crossing, alone in the car, alone in that car, alone in a car, caved in,
    out of a car, out of the window`,
  /** … or is threatened. */
  menace: `
    gun, gunman, gunshot, gunshots, shots fired, shooting at, a knife, bomb, weapon, hostage, kidnapped, abducted, carjacked,
    hijacked, been robbed, being robbed, mugged, stabbed, assaulted, attacked, attacking, intruder, stalking, kill {me},
    hurt me, hurting me, hitting me, grabbed me, grabbing me, dragging me, following {me}, chasing {me}, surrounding {me},
    surrounding {my} car, threatening {me}, run {me} off the road, runs {me} off the road, ran {me} off the road,
    will not let {me}, broke in, broke into, break in, break into {my} car, breaking into, break {my} window,
    trying to get in, banging on, stole {my} car, i am scared, am so scared, in danger, not safe, unsafe, screaming for help,
    can not find {my} son, can not find {my} daughter, can not find {my} child, can not find {my} baby, pulling me out,
    gunpoint, knifepoint, mugging, stalker, raped, rape, punched {me}, slapped {me}, kicked {me}, beat me up, beating {me},
    beating him, beating her, hitting her, open {my} door, in {my} back seat, in the back seat with, under attack,
    can not find {my} little, can not find {my} kid, can not find {my} kids, beating up, threatening people, bumping {me},
    ramming {me}, pushed {me}, locked the doors, with a bat`,
  /** What is told of another time, of a story, or as a joke. */
  elsewhere: `
    was, were, did, had, used, last, yesterday, ago, always, usually, never, often, once, died, if, when, would, movie, film,
    show, story, book, game, games, news, song, joke, scene, series, character, played, episode, tv, watch, watching, read,
    reading, almost, nearly, like, laughing, laugh, work, emails, money, debt, exam, homework, said, says, heard, you, your,
    boss, should, might, may, must, video, photo, picture, toy, fun, love, loved, remember, doctor says, people who, couch,
    sofa, bed, online, twitter, instagram, facebook, everybody, everyone, many, most, {anotherDay}, computer, laptop, phone,
    app, internet, website, server, market, dying to, dying for, traffic, due, cake, steak, band, concert, team, price,
    prices, sale, cats, pollen, calories, toast, texts, messages, party, moving to, every time, battery`,
  /** What may follow all this, and changes nothing. Who speaks of last year has no need of help. */
  meanwhile: `
    {also}, now, right now, right away, away, just now, badly, bad, a lot, hard, everywhere, all over, so much, here, in here,
    in there, in the car, in {my} car, of the car, in the back, in the back seat, on the road, on the highway, on the freeway,
    on the side of the road, behind {me}, again, with {me}, to {me}, for {me}, and scared, very well, at all, anymore,
    any more, really, fast, quickly, immediately, urgently, quick, please, too, over here, up, out, somewhere, on the street,
    to death, from {the} {body}, from {the} accident, in {the} accident, in {the} crash, home, outside, inside, on fire,
    at {me}, from behind, drove off, drove away, ran away, took off, left, for miles, for a while, for minutes,
    for {my} {relative}, for him, for her, very much, seriously, properly, and, or, can not, {is} not, {collapsed}, down, in,
    by a car, by another car, by a truck, by someone, {hurt}, {alive}, will not, {scene}, from the crash, ahead,
    ahead of {me}, in front of {me}, next to {me}, beside {me}, {who}, inside me, and getting worse, getting worse`,
  /** Where it happened. */
  scene: `
    at the wheel, behind the wheel, in the passenger seat, on the floor, on the ground, on the sidewalk, on the street,
    on the shoulder, on the bridge, in the road, in the street, in the snow, in the trunk, in the parking lot, in the tunnel,
    over there, in the water, in a ditch, in the ditch, by the road, next to the road, under the car, under the truck,
    under the hood, from the hood, from the engine, from under the hood, out of the engine, out of the hood,
    out of the dashboard, from the dashboard, in the middle of the road, at the side of the road, by the side of the road,
    at the gas station`,
};
