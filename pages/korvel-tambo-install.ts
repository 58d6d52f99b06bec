import { installOfferPage } from '../shell/install-offer.ts';

installOfferPage();
