/** What the search page knows about the region that its drivers live in. Empty lists fit any region. */
interface HomeRegion {
  /** States whose names and two-letter forms make a query an address, searched far around and spelt out. */
  states: Array<{ name: string; short: string }>;
  /** Further states that count when the driver is told that an exact address wasn't found. */
  neighbourStates: Array<{ name: string; short: string }>;
  towns: string[];
  /** Local names to learn as one brand, in lower case without punctuation. */
  brands: string[];
  /** Old recents to drop once, by a piece of their name or address, in lower case; `unless` spares an entry. */
  unwantedRecents: Array<{ text: string; unless?: string }>;
}

export const homeRegion: HomeRegion = {
  states: [],
  neighbourStates: [],
  towns: [],
  brands: [],
  unwantedRecents: [],
};
