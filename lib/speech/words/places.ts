/** Places, and what is said of the way there. */
export const PLACES = {
  /** What people drive to. Names of their own are known by how they are asked for. */
  place: `
    accountant, airport, amusement park, animal hospital, aquarium, arcade, arena, atm, auto shop, bakery, bank, bar, barber,
    barbershop, barbecue place, bathroom, bike shop, botanical garden, beach, bistro, boat ramp, body shop, bookstore,
    bowling alley, brewery, buffet, bus station, bus stop, butcher, cafe, cafeteria, campground, campsite, car dealer,
    car dealership, car wash, casino, cathedral, center, car charger, ev charger, charging station, church, cinema, city hall,
    clinic, club, coffee house, coffee place, coffee shop, coffeehouse, college, concert hall, consulate, convention center,
    doctor, convenience store, courthouse, daycare, dealership, deli, dentist, department store, diner, downtown,
    drive through, drive-through, drive thru, drive-thru, drugstore, dry cleaner, emergency room, embassy, fair, fairground, farmers market,
    fast food, ferry, ferry terminal, fire station, florist, food court, food truck, fuel station, fun park, gallery, garage,
    garden center, gas station, golf course, grill, grocer, grocery, grocery store, gym, hairdresser, harbor, hardware store,
    hospital, hostel, hotel, ice rink, inn, jail, kindergarten, lake, laundromat, laundry, library, locksmith, liquor store,
    lodge, lounge, lookout, mall, marina, market, marketplace, mechanic, monument, mosque, motel, movie theater, movies,
    museum, nail salon, nursery, office, optician, outlet, park, parking, parking garage, parking lot, parking place,
    parking space, parking spot, parking structure, pet store, petrol station, pharmacy, pier, pizzeria, place, plaza,
    playground, police station, pool, post office, preschool, pub, race track, railroad station, railway station, rest area,
    rest room, rest stop, restaurant, restroom, retirement home, salon, school, seaport, shop, shopping area, shopping center,
    shopping, shopping centre, shopping mall, shopping place, shopping plaza, spa, stadium, state park, station, steakhouse, store,
    stop, strip mall, subway station, supermarket, swimming pool, synagogue, takeaway, takeout, take out, tavern, taxi stand,
    tea house, tea place, temple, theater, theatre, theme park, tire shop, toilet, tow truck, tow company, tourist office,
    town hall, trailhead, train station, truck stop, university, urgent care, vet, veterinarian, viewpoint, vineyard,
    warehouse, waterfall, waterfront, winery, workshop, zoo, airfield, allotment, bed and breakfast, bottle shop, bowling, builders merchant,
    bureau de change, bus depot, camping ground, car park, cash machine, cash point, cashpoint, castle, cemetery, chemist, chip shop,
    city centre, city center, climbing gym, coach station, community center, community centre, corner shop, crematorium, drive in,
    elementary, elementary school, garden centre, high school, ferry port, front office, guest house, health center, health centre, holiday inn,
    job center, leisure center, leisure centre, medical center, middle school, newsagent, night club, nightclub, off licence, opera house,
    optometrist, palace, park and ride, petrol pump, picnic area, primary school, primary, recycling center, registry office,
    scenic overlook, self storage, service area, service station, services, shoe shop, skate park, soup kitchen, sports center, sports centre,
    surgery, swimming baths, tailor, tattoo parlor, tea room, terminal, tire place, town center, town centre, travel center, truck wash,
    tube station, visitor center, walk in clinic, welcome center, yard, youth hostel, {chain}, {food} place, {food} joint, {food} spot`,
  /** They are everywhere, and said without an article. */
  chain: `
    aldi, applebee's, best buy, burger king, chick-fil-a, chipotle, costco, cvs, denny's, dunkin, dunkin donuts, home depot, ikea, kfc, kroger,
    lidl, lowe's, mcdonald's, mcdonalds, panera, pizza hut, publix, rite aid, safeway, seven eleven, starbucks, taco bell, tesco,
    trader joe's, trader joes, waffle house, walgreens, walmart, wendy's, whole foods`,
  cuisine: `
    american, chinese, cuban, ethiopian, french, greek, indian, italian, japanese, korean, lebanese, mediterranean, mexican,
    middle eastern, soul, spanish, thai, turkish, vegan, vegetarian, vietnamese, healthy, asian`,
  food: `
    {cuisine}, {cuisine} food, bagel, bagels, bite, bite to eat, cake, cheesecake, donut, doughnut, falafel, frozen yogurt,
    gyro, gyros, hamburger, hot dog, juice, kebab, milkshake, pho, pie, ribs, smoothie, soup, waffles, barbecue, bbq,
    breakfast, brunch, burger, burgers, burrito, burritos, chicken, curry, dessert, dinner, donuts, doughnuts, fast food,
    food, fries, hamburgers, hot dogs, ice cream, lunch, noodles, pancakes, pasta, pizza, pizzas, ramen, salad, sandwich,
    sandwiches, seafood, snack, snacks, something to eat, steak, sushi, taco, tacos, takeout, take out, take-out, wings`,
  /** What they drive somewhere for. */
  goods: `
    {food}, {provisions}, {wares}, {brew}, {daily}, alcohol, charger, phone charger, auto parts, bait, batteries, beer, books, boba, bubble tea,
    cash, cigarettes, diesel, beverage, drink, drinks, haircut, oil change, flowers, ice, a beer, a coffee,
    a drink, a haircut, a snack, an oil change, medicine, medication, prescription, something to drink, tea, tires, tools, water,
    wifi, wi-fi, wine`,
  provisions: `milk, eggs, bread, butter, cheese, fruit, vegetables, groceries, produce, diapers, toilet paper`,
  wares: `birthday present, birthday gift, shopping, clothes, clothing, shoes, a gift, gift, gifts, present, presents, toys, electronics, a dress, jacket, jeans, sneakers`,
  /** Whoever only says that they need these gets an offer of its own. */
  daily: `
    gas, gasoline, fuel, petrol, coffee, caffeine, food, something to eat, pizza, burger, burgers, sandwich, sandwiches, snack, snacks,
    lunch, dinner, breakfast`,
  brew: `latte, cappuccino, espresso, mocha, americano`,
  to: `to, towards, toward, into, back to, over to, on to, onto, down to, up to, out to, right to, straight to, over towards`,
  lead: `take, reroute, bring, drive, get, lead, guide, navigate, direct, route, send, steer, point, carry, return`,
  go: `reroute, go, drive, head, head over, go over, navigate, travel, ride, get, run, return, move, walk`,
  /** "… the bank" */
  call: `
    swing by, drop by, stop by, stop at, stop off at, stop in at, stop over at, pop into, go by, go past, pass by, run by,
    come by, try, try out, pull into, pull over at, hit, hit up, check out, visit, make a stop at, make a stop by`,
  find: `find, search for, search, look for, look up, locate`,
  /** "Give me the way to …" */
  fetch: `
    {find}, show, give, get, pull up, bring up, tell, pick, pick out, choose, select, map, map out, plot, plan, list, display,
    check, check for, calculate, set, set up, start, begin, send, provide, open, navigate, google, take, use, read, check out,
    suggest, recommend, point out, point, make, create`,
  way: `
    way, route, routes, direction, directions, address, addresses, location, locations, path, course, navigation, map, road,
    trip, gps, distance, drive, ways, guidance, info, information, details, destination, list, name, names`,
  /** "The … way to …" */
  quick: `
    fastest, fast, faster, quickest, quick, quicker, better, shorter, shortest, short, best, easiest, easy, good, right, new,
    another, nearest, closest, exact, full, turn by turn, driving, gps, most direct, direct, alternate, alternative, simplest,
    different, simple, traffic free, less congested, scenic, safest, possible, local, least congested`,
  near: `nearest, closest, near, nearby, close, close by, closeby, local, next, nearest available`,
  fine: `
    good, nice, decent, cheap, cheaper, cheapest, best, great, quick, quickest, fastest, inexpensive, affordable, clean,
    quiet, open, new, different, other, available, well rated, top rated, highest rated, popular, cool, hot, cold, fresh, fried, grilled, spicy, iced, tasty, big, small, little`,
  somewhere: `place, places, somewhere, someplace, anywhere, spot, something, options`,
  /** "Where can I …" */
  obtain: `get, find, buy, eat, have, drink, grab, pick up, purchase, order, see`,
  having: `having, getting, eating, drinking, grabbing`,
  /** "In this …" */
  area: `
    area, vicinity, neighborhood, neighbourhood, city, town, location, position, surroundings, region, way, map, route, road`,
  /** "… that isn't far" */
  farness: `
    far, less than, fewer than, under, no more than, not more than, at most, not too far, not far, not that far, not so far, not very far,
    the least distance, the fewest miles, fewest miles, least distance`,
  street: `street, road, avenue, lane, boulevard, st, rd, ave, blvd, parkway`,
  /** Streets only behind a number. */
  byway: `
    drive, court, close, way, place, square, terrace, crescent, circle, highway, alley, trail, row, gardens, hill, walk, mews, grove, dr,
    ct, sq, hwy, pike, turnpike`,
  /** "I have to … it at the store" */
  errand: `return, drop, drop off, pick up, collect, exchange, take back, bring back`,
  /** What ways are compared by. */
  roadside: `
    traffic, mile, miles, minutes, tolls, toll, highways, highway, route, way, roads, road, detours, accidents, delays,
    toll road, toll roads, motorway, motorways, freeway, freeways, interstate, bridge, tunnel, ferry,
    distance, range, price, prices, reviews, rating, ratings, congestion, jams, construction`,
  /** No place begins so. */
  nowhere: `
    {aux}, in the, on the, at the, in a, on a, at a, he, she, they, we, i, take, off, along, via, through, down, up, straight, across, look, {me}, about, find, get, eat, have,
    talk, do, be, make, see, buy, know, anything, class, sick, him, her, them, you, your, his, their, it, its, what, why, how,
    who, when, if, whether, that, this, there, here, everything, nothing, out, sleep, bed, hell, jail, war, waste, pieces,
    someone, somebody, something, another, each other, myself`,
  /** Without an article these are something to do: "I have to go to school". */
  activity: `
    school, court, university, college, class, church, bed, town, hospital, camp, practice, dinner, lunch, breakfast`,
  /** What the app shows. */
  view: `eye view, camera view, map view, korvel eye`,
  /** "The end" and "the other one" lead nowhere. */
  thing: `
    end, corner, back, front, top, bottom, left, right, side, point, other, beginning, start, way, same, rest of, kitchen, bedroom,
    fitting, party, meeting, wedding, game, show, concert, trip, time, day, week, thing, things, guy, man, woman, job, book,
    problem`,
};
