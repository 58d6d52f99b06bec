/** What people say who need help. */
export const TROUBLE = {
  /** Who and what is called for. */
  rescue: `
    help, somebody to help, somebody to help {me}, someone to help, someone to help {me}, emergency assistance,
    emergency help, immediate help, medical assistance, medical aid, somebody, someone, an ambulance, ambulance, a doctor,
    a medic, paramedics, a paramedic, the police, police, the cops, the fire department, emergency services,
    the emergency services, an emergency crew, medical help, medical attention, emergency help, first aid, rescue, sos, 911,
    112, 999, nine one one`,
  urgent: `urgent, immediate, medical, emergency, real, serious, life threatening`,
  who: `stranger, somebody, someone, man, guy, woman, person, car, truck, people`,
  sufferer: `
    i, we, he, she, they, mom, dad, grandma, grandpa, someone, somebody, everyone, people, {my} {relative}, the {relative},
    a {relative}, the driver, the other driver, {my} passenger, a person, a man, a woman, a pedestrian`,
  attacker: `
    he, she, they, {my} {relative}, someone, somebody, people, that man, that guy, that woman, a man, a woman, a guy,
    this man, this guy, some man, some guy, a stranger, a car, another car, the other car, a truck, another driver,
    the car behind {me}, the guy behind {me}, the driver behind {me}, the man behind {me}`,
  limb: `head, neck, back, leg, legs, arm, arms, hand, hands, stomach, ribs, rib, wrist, ankle, hip, shoulder, face, body`,
  body: `{limb}, chest, heart`,
  attack: `
    heart attack, stroke, seizure, asthma attack, allergic reaction, panic attack, contractions, convulsions,
    medical emergency, concussion, chest pain, chest pains, trouble breathing, difficulty breathing, a hard time breathing,
    baby`,
  accident: `accident, crash, wreck, collision`,
  /** "He is …" */
  hurt: `
    hurt, injured, wounded, bleeding, bleeding out, bleeding to death, unconscious, dying, choking, suffocating, drowning,
    trapped, stranded, unresponsive, dizzy, burning, in danger, in trouble, in pain, in labor, in shock, passing out,
    losing consciousness, losing blood, going to faint, going to pass out, going to be sick, stuck in {the} ditch,
    stuck in {the} snow, stuck in {the} flood, stuck in {the} water, locked in {the} car, going into shock,
    stuck in {the} mud, about to faint, about to pass out, going into labor, going to die, feeling sick, feeling faint,
    feeling dizzy, sinking, lost and scared, stuck in the car, stuck in here, dead`,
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
    see anything, stop, stop the car, stop the bleeding, swim`,
  /** What happened a moment ago. */
  collapsed: `
    passed out, fell asleep, collapsed, fainted, fell, ran over {the} {obstacle}, blacked out, crashed, stopped breathing,
    overdosed, rolled over, flipped over, flipped, overturned, spun out, lost control, lost consciousness, fell unconscious,
    crashed {the} car, wrecked {the} car, totaled {the} car, went off the road, ran off the road, slid off the road,
    drove off the road, took too many pills, went into labor`,
  obstacle: `
    ditch, tree, dog, animal, road, highway, cliff, bridge, water, wall, pole, river, lake, guardrail, fence, pedestrian,
    person, man, woman, cyclist, biker, child, kid, someone, somebody, deer, car, truck, house`,
  /** "Somebody … me" */
  attacks: `
    hit, crashed into, ran into, slammed into, rear ended, rear-ended, bumped into, attacked, threatened, shot, stabbed,
    robbed, is following, are following, has been following, have been following, been following, is chasing, are chasing,
    is attacking, are attacking, is shooting at, is threatening, keeps following, tried to kill, is trying to kill,
    is trying to rob, is trying to hurt, are trying to kill, wants to kill`,
  weapon: `gun, guns, knife, knives, weapon, weapons, rifle, pistol`,
  machine: `
    {the} car, {the} truck, {the} van, {the} vehicle, {the} engine, {the} hood, {the} motor, {the} bus, {the} motorcycle,
    {the} trunk`,
  controls: `{the} brakes, {the} brake, {the} steering, {the} steering wheel, {the} gas pedal, {the} accelerator`,
  /** "The car is …" */
  ablaze: `
    on fire, burning, in flames, sinking, filling with water, filling up with water, under water, about to explode,
    upside down, in the water, in a ditch`,
  /** "The brakes …" */
  fails: `
    failed, went out, gave out, are gone, is gone, are out, is stuck, are stuck, is jammed, stopped working, quit working,
    is not working, are not working, do not work, does not work, will not work, are failing, is locked up, locked up,
    will not stop`,
  /** "There is …" */
  harm: `emergency, fire, blood, smoke, explosion, shooting, shooter, gunshots`,
  /** What may follow all this, and changes nothing. Who speaks of last year has no need of help. */
  meanwhile: `
    {also}, now, right now, right away, away, just now, badly, bad, a lot, hard, everywhere, all over, so much, here, in here,
    in there, in the car, in {my} car, of the car, in the back, in the back seat, on the road, on the highway, on the freeway,
    on the side of the road, behind {me}, again, with {me}, to {me}, for {me}, and scared, very well, at all, anymore,
    any more, really, fast, quickly, immediately, urgently, quick, please, too, over here, up, out, somewhere, on the street,
    to death, from {the} {body}, from {the} accident, in {the} accident, in {the} crash, home, outside, inside, on fire,
    at {me}, from behind, drove off, drove away, ran away, took off, left, for miles, for a while, for minutes,
    for {my} {relative}, for him, for her, very much, seriously, properly, and, or, can not, {is} not, {collapsed}, down, in,
    by a car, by another car, by a truck, by someone, {hurt}, {alive}`,
};
