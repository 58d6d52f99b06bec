/** What people say whom the police are stopping, and others who name the police. As in trouble, one form of each word is enough. */
export const TRAFFIC_STOP = {
  police: `
    police, cop, policeman, policewoman, policemen, officer, trooper, statie, sheriff, deputy, constable, marshal, copper, mountie, highway patrol,
    patrol car, patrolman, squad car, cruiser, smokey, five o, 5 o, 5 0, po po, popo, fuzz, fed, old bill, ranger, gendarme, carabinieri`,
  /** As they are named afterwards, too. */
  they: `{police}, he, she, they`,
  /** What they switch on behind somebody. */
  beacon: `siren, cherry, berry, blue light, flash light, light flash, flash blue, flash red, blue and red, red and blue, blues and twos`,
  mirror: `mirror, rear view, rearview`,
  /** Nobody else does these to a driver, … */
  arrests: `detain, arrest, handcuff, cuff, light up, lit up, frisk`,
  /** … and others do these as well. */
  halts: `
    {arrests}, pull, stop, halt, flag, wave, signal, motion, chase, nab, bust, box in, block, cut off, cite, question, search, escort, follow, tail,
    trail, flash, come after, surround, hold, yell at, shout at`,
  /** They tell a driver to do something, … */
  bids: `tell, told, want, order, signal, motion, gesture, point, wave, direct, ask, yell, shout, make, made, say, said, need, force, try, get`,
  halting: `pull over, step out, get out car`,
  obeys: `
    {halting}, pull in, pull up, stop, halt, get out, come out, stay, wait, roll down, wind down, turn off, switch off, engine, hand over,
    hand him, blow, shoulder, curb, kerb, side of road, off road, hand on, hand up, follow him, follow them, open, sit, search`,
  /** … ask for something, … */
  asksFor: `want, need, ask, take, took, check, run, see, hold, look at`,
  licence: `license, licence, registration, proof of insurance`,
  papers: `{licence}, insurance, id, papers, document, plate, trunk, boot, key`,
  /** … and come to the car. */
  walksUp: `come, came, walk, stand, knock, tap, approach, head, lean, at, shine, get out`,
  atCar: `window, door, side, up, over, here, back, glass`,
  /** What they drive close to. */
  rear: `me, us, tail, bumper, back, rear`,
  /** They hold it on somebody. */
  aims: `gun, weapon, taser, spotlight, flashlight, light, siren`,
  /** "He says I was …" */
  offence: `speed, drunk, drink, drank, swerve, fast, eighty, ninety, tail light, taillight, red light, stop sign, do`,
  checkpoint: `checkpoint, roadblock, traffic stop, police stop`,

  /** Whoever names these speaks of no stop: other places and times of the police, … */
  office: `station, department, report, office, academy, headquarters, precinct, scanner, dog`,
  indoors: `bank, gate, desk, airport, school, mall, store, party, court, courthouse, work, church, library, hospital, dinner, lunch, barbecue`,
  kin: `{relative}, neighbor, neighbour, cousin, boss, ex, mum`,
  /** … police that are busy with others, … */
  leaves: `
    turn off, pass, leave, left, give up, gave up, drive by, drive off, go by, fly by, flew by, race by, pull away, pull out, pull into,
    pull apart, lose, lost, let go, let me go, let me off, let us go, let us off, stop follow, stop chase, go around`,
  otherSirens: `ambulance, paramedic, fire truck, fire engine, firetruck, school bus`,
  glaring: `bright, annoy, blind, high beam, headlight`,
  /** … or a story. */
  medium: `movie, film, show, episode, series, podcast, book, novel, story, song, news, radio, game, video, documentary, tv, youtube`,
};
