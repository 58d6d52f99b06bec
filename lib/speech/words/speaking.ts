/** How sentences are put, whatever they are about. */
export const SPEAKING = {
  we: `i, we`,
  me: `me, us, myself, ourselves`,
  my: `my, our`,
  the: `the, a, an, some, any, my, our, this, that, these, those, one of the, all, all the, any kind of,
    some kind of, any sort of, some sort of`,
  relative: `
    wife, husband, son, daughter, kid, kids, child, children, baby, mother, mom, father, dad, brother, sister, grandmother,
    grandma, grandfather, grandpa, friend, friends, girlfriend, boyfriend, passenger, partner, uncle, aunt, buddy, dog`,
  pronoun: `i, we, you, he, she, it, they, there, that, this, my, our, his, her, someone, somebody, people`,
  subject: `
    i, we, you, he, she, it, they, there, that, this, these, those, here, my, our, your, his, her, their, its, the, a, an,
    someone, somebody, something, some, everyone, everybody, everything, nobody, no one, nothing, another, both, most, many,
    people, maybe`,
  /** They say nothing of what is wanted. */
  greeting: `
    hey korvel eye, hey korvel, korvel eye, korvel, hey, yo, right then, excuse me, {we} meant, {we} said, hi, hi there, hello, ok, okay, alright, all right, well, so, oh, um,
    uh, uhm, and, or, but, then, now, yes, yeah, yep, sure, no, nope, please, kindly, just, maybe, actually, sorry, thanks,
    thank you, of course, you know, by the way, listen, car, {we} think, {we} guess, {we} mean, {we} believe`,
  /** Nobody calls the Eye so. */
  addressed: `
    excuse me, sir, madam, ma'am, mr, mrs, ms, miss, dear, honey, darling, sweetie, baby, mom, mum, mommy, dad, daddy, waiter,
    doctor, professor, guys, dude`,
  /** They change nothing. */
  also: `
    just, really, also, still, only, kindly, please, maybe, possibly, actually, now, then, ever, always, so, quickly,
    desperately, urgently, even, preferably`,
  /** What may stand beside a command. */
  idle: `
    {the}, {also}, {greeting}, {when}, {me}, it, for, to, up, on, off, of, with, in, is, one, app, page, screen, mode, view,
    button, back`,
  /** "I would be … if you could" */
  grateful: `grateful, very grateful, so grateful, thankful, glad, happy, delighted, obliged, appreciate, really appreciate, love, like`,
  /** "It would be … if you could" */
  kind: `kind, very kind, good, nice, great, lovely, wonderful, helpful, awesome, perfect, dear, darling, sweetheart, angel`,
  /** "Would you …" */
  courteous: `be so kind as to, be so kind and, be so kind to, be kind enough to, be good enough to, be a dear and, be an angel and, be a darling and, be a sweetheart and`,
  wh: `who, whose, what, where, when, why, which, how`,
  asking: `{wh}, if, whether`,
  aux: `is, are, am, was, were, do, does, did, has, have, had, can, could, will, would, should, shall, may, might, must`,
  is: `is, are, am, was, were`,
  has: `
    has, have, had, is got, is having, are having, am having, was having, got, just had, have had, has had, is in, are in,
    was in, were in, have been in, has been in, got in, got into, have got`,
  again: `again, once more, one more time, please, for me`,
  hesitating: `oh, no, wait, sorry, actually, um, uh, oops, whoops, hmm, or no`,
  may: `can, could, may, might, shall, should, would`,
  joining: `
    and, but, so, because, while, since, or, then, although, as, if, when, until, unless, before, after, though, except, once,
    where`,
  want: `
    want, wish, need, hope, have, have got, got, must, should, like, feel like, would like, would love, would prefer,
    would want, should like, had better, had to, would {also} like, would {also} love`,
  /** "I am trying to …" */
  seeking: `trying, looking, hoping, wanting, wishing, desiring, needing`,
  /** Whoever is asked whether they do these is asked a question; everything else is something to do. */
  sense: `
    see, hear, smell, feel, tell, know, say, describe, explain, look, believe, imagine, speak, remember, think, like, want, be, have, mind,
    not, rather`,
  /** No name of a place begins so, and much of what the Eye is told to do. */
  order: `
    call, phone, dial, text, tell, ask, remind, open, close, show, launch, start, begin, stop, end, cancel, pause, resume, play, skip, repeat, mute,
    unmute, turn, switch, change, use, set, adjust, raise, lower, enable, disable, activate, deactivate, report, capture, take, scan, look, check,
    read, list, view, manage, send, delete, remove, clear, add, correct, update, connect, disconnect, zoom, recenter, hide, exit, quit, answer,
    reply, describe, explain, find, search, get, give, put, make, create, share, publish, forget, remember, throw, keep, let, help`,
  /** What a question of the Eye offers to do. */
  deed: `do, save, report, find, check, start, get, show, send, reply, respond, open, take me, get me, find me, show me`,
  that: `it, that, one, so, there, them, the nearest one, the closest one, the nearest, the closest`,
  /** What is over, besides all that ends in "-ed". */
  past: `
    was, were, had, did, got, hit, broke, fell, ran, drove, cut, shot, went, came, took, stole, threw, bit, lost, found, blew, sank, caught, slid,
    burnt, said, told, saw, left, made, died, gave, thought, knew, felt, kept, beat, fought, stood, sat, tore, flew, swept, spun, froze, drank, ate`,
  /** They tell when or how something happened that is over. */
  setting: `
    first, twice, once, three times, again, before, skiing, shaving, cooking, playing, training, yesterday, ago, last, when i was, when we were,
    back then, that time, one time, this morning, ball, goal`,
  /** Whoever says one of these tells of what is so now. */
  ongoing: `
    is, am, are, can not, will not, does not, do not, have, has, just, still, now, keeps, keep, feel, feels, need, needs, hurts, smell, god, help,
    stopped breathing`,
  needed: `needed, required, necessary, wanted`,
  /** What is about to be sent. */
  written: `it, that, this, one, message, text, text message, reply, answer, anything, thing`,
  /** "I am not …" declines an offer. */
  refusing: `hungry, thirsty, tired, interested, sure, ready, now, going, really, in the mood`,
  bad: `
    bad, badly, terrible, terribly, serious, seriously, severe, severely, huge, big, heavily, heavy, really, very, hard,
    horrible, horribly, major, awful, lots of, a lot of, too much, much`,
  anotherDay: `
    tomorrow, weekend, vacation, holiday, someday, one day, next time, next week, next month, next year, next summer, next winter, next spring,
    next fall, last week, last month, last year, last night, last summer, every day, every week, every year, monday, tuesday,
    wednesday, thursday, friday, saturday, sunday, mondays, tuesdays, wednesdays, thursdays, fridays, saturdays, sundays`,
  /** "By …" */
  hour: `
    noon, midnight, then, tonight, tomorrow, car, bus, train, foot, myself, one, two, three, four, five, six, seven, eight, nine, ten, eleven,
    twelve, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, half, quarter, lunchtime, lunch, dinner`,
  /** A name is over before these. */
  when: `
    right now, now, asap, as soon as possible, as quickly as possible, as fast as possible, immediately, quickly, quick, fast, fastest, quickest,
    hurry, today, somewhere, tonight, tomorrow, instead, again, then, too, first, later, soon, almost, already,
    there, here, real quick, really quick, this early, this late, located, coming up, around, nearby, close by, at, me, us, lunch, dinner, the night, a while, please, ahead, at this hour, this hour, at this time, anywhere, first, like, ugh, really, anything`,
};
