// The platform's pages load its co-pilot client by this address. None of those that come with the app calls it.
void 0;
