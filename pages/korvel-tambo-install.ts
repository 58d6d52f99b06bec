/*
 * Puts the map credit on its page first and the install offer second, by direct calls without a
 * step list.
 */
import { installOfferPage } from '../shell/install-offer.ts';
import { installMapCredit } from '../ui/map-credit.ts';

installMapCredit();
installOfferPage();
