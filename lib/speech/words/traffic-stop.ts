/** What people say whom the police are stopping. As in trouble, one form of each word is enough. */
export const TRAFFIC_STOP = {
  police: `
    police, cop, cops, policeman, policewoman, policemen, officer, officers, trooper, troopers, statie, sheriff, deputy, constable, marshal, bobby,
    copper, mountie, highway patrol, patrol car, patrolman, squad car, cruiser, smokey, five o, 5 o, 5 0, po po, popo, fuzz, feds, old bill,
    the law, checkpoint, roadblock, uniform, badge, park ranger, gendarme, carabinieri`,
  /** As they are named afterwards, too. */
  they: `{police}, he, she, they`,
  /** What they switch on behind somebody. */
  beacon: `
    siren, cherry, berry, blue light, light behind me, light behind us, light on behind, flash blue, flash red, blue and red, red and blue,
    blues and twos`,
  mirror: `mirror, rear view, rearview`,
  /** Nobody else does these to a driver, … */
  halts: `
    pull, stop, halt, flag, wave over, wave down, wave in, light up, lit up, chase, detain, arrest, cuff, handcuff, nab, bust, box in, block,
    cut off, cite, question, escort, follow, tail, trail, flash, come for`,
  /** They wave at anybody. */
  signals: `wave me, wave us, signal me, signal us, motion me, motion us, direct me, direct us`,
  /** … and others do these as well. */
  bothers: `tell, want, ask, make, made, search, check, take, took, talk to, give, gave, write, wrote, put`,
  /** They tell them to do something, … */
  bids: `tell, told, want, order, signal, motion, gesture, point, wave, direct, ask, yell, shout, make, made, say, said, need, force, try, get`,
  obeys: `
    pull over, pull in, pull up, stop, halt, get out, step out, come out, stay in, stay put, roll down, wind down, turn off, switch off, engine,
    hand over, hand him, blow, shoulder, curb, kerb, side of road, off road, hand on, hand up, follow him, look in, look inside, sit, leave, search`,
  /** … ask for something, … */
  asksFor: `want, need, ask, take, took, check, run, see, get, hand, look, reach, find, where`,
  papers: `license, licence, registration, insurance, id, papers, document, plate, trunk, boot, key, word`,
  /** … come to the car … */
  walksUp: `come, came, walk, stand, knock, tap, approach, head, lean, at, outside`,
  atCar: `window, door, car, mine side, side, up, over, here, back, glass, truck, van`,
  /** … and talk. */
  deals: `ask where, ask if, shine, knock, know where, know if, angry, rude`,
  /** What they drive close to. */
  rear: `me, us, tail, bumper, back, backside`,
};

/** What puts a stop elsewhere, word for word. */
export const ELSEWHERE = {
  /** It is only thought of, or a warning, … */
  supposed: `
    imagine, pretend, remember, almost got, nearly got, thought i was, would stop, would pull, will stop, will pull, you will, you are going to,
    before i, before we, i bet, do you think, like you are, sounds like a, of being, of getting, about being, about getting, hate being,
    hate getting, hate to`,
  /** … wondered about, … */
  wondered: `is it legal, is it illegal, is it true, how long, what is that, did you hear, did you see`,
  /** … played, … */
  medium: `movie, film, show, episode, series, podcast, book, novel, story, song, news, radio, game, video, documentary`,
  performed: `on tv, on youtube, the one where, dream, dreamed, play`,
  /** … from another day, or over, … */
  bygone: `
    {anotherDay}, yesterday, last time, the time a, years ago, months ago, weeks ago, days ago, in my day, used to, is gone, has gone, are gone,
    turned off, turns off, gave up, stopped following, stopped chasing, gave me a, got a ticket, a warning, let me go, let me off, let us go,
    let us off, are late we got, am late i got, no fun`,
  /** … or somebody else's: other lights, other cars, other places of the police. */
  others: `
    ambulance, paramedics, fire truck, fire engine, tow truck, school bus, brake lights, street lights, are annoying, are blinding, are so, are too,
    not a cop, not the police, police station, police department, police report, call the police, call the cops, call police, called the police,
    called the cops, pulled into, pulled from, pulled apart, pulled out, pulled away, pulled aside, pulled a, pulled up next, pulled up beside,
    me through, us through, me around, us around, on their way, to let, to warn, directions`,
  /** These are about another time or place only where nothing happens now. */
  recounted: `
    there was, there were, showed, sent, got my, ago, once, twice, never, always, ever, the other day, this morning, back in, was pulled,
    was pulling, was stopped, was stopping, was behind, was following, was on my {rear}, was getting, were pulled, were stopped, were behind, saw,
    had, went, came, drove, wanted, over on my, over on our, over on the way, during, ahead, median, other side, someone, somebody, people`,
};
