/** The road, and what drivers say of it and of themselves. */
export const ROAD = {
  /** "Open drive for an hour and a half" */
  duration: `half, hour, hours, hr, minutes, minute, min, two, three, thirty, 1, 1.5, 2, 2.5, 3, 30, 60, 90, 120, 150, 180`,
  /** What may stand around what the drive page is told to do. */
  around: `{idle}, {duration}`,
  turn: `turn, exit, maneuver, ramp, turnoff`,
  /** What "how long" is asked of by who is on the way. */
  left: `
    {we}, {aux}, {the}, {also}, {greeting}, it, take, taking, going, to, go, get, getting, there, be, until, till, arrive,
    arrival, left, more, longer, further, farther, remaining, drive, trip, ride, way, route, rest, of, destination, what,
    when, tell, me, time, at, in, for, from here, reach, away, miles, minutes, hours, about, soon, yet`,
  /** What things do on a road before somebody sees them there. */
  moving: `
    {is}, {has}, {also}, fell, fallen, falling, down, lying, laying, sitting, standing, walking, running, ran, run, jumped,
    walked, flew, came, blew, dropped, stuck, loose, stopped, parked, stalled`,
  vehicle: `car, cars, truck, trucks, semi, lorry, van, bus, vehicle, trailer, motorcycle, bike, tractor`,
  /** "A car is …", where none should stand */
  standing: `stopped, stalled, stuck, parked, standing, sitting, broken down, abandoned, turned over, sideways`,
  /** "On the right shoulder" */
  beside: `
    in, on, at, by, near, along, past, after, before, under, across, off, around, from, to, into, of, behind, in front of,
    just past, right before, next to, blocking, over`,
  roadpart: `
    road, street, highway, freeway, interstate, lane, lanes, shoulder, side, left, right, middle, center, exit, ramp, bridge,
    tunnel, corner, curve, bend, hill, intersection, crossing, crossed, light, lights, sign, overpass, underpass, median, sidewalk,
    traffic circle, roundabout, route, way, turn, front, {me}, here, there, mile, miles, both`,
  carriageway: `road, lane, left lane, right lane, middle lane, highway, freeway, interstate, motorway`,
  onward: `
    ahead, up, here, there, over there, over here, out there, up there, up ahead, down, coming up, just, right, behind {me},
    in front of {me}, again, now, car, cars, truck, officer, hiding, and, very, pretty, really, bad, huge, i think, guys`,
  /** What stands beside "hungry" and "traffic" and changes nothing. */
  remark: `
    {we}, {also}, {the}, {bad}, {is}, {has}, {aux}, {onward}, {near}, {greeting}, behind, tank, where, need, use, almost,
    nearly, out, running, ran, left, needs, to, like some, want, could use, craving, dying for, feel, feels, feeling, getting, find, get,
    grab, find me, stop, at, for, something, somewhere, it, how, avoid, around, see, saw, look at, there, on, of, with, looks,
    been, all, day, bit, a bit, little, kind of, sort of, awful, crazy, ridiculous, insane, today, tonight, not, moving,
    another, kinda, damn, man, us, any recommendations, any suggestions, any ideas, instead`,
};
