import { clearRoute } from '../../search/clear-route.ts';

clearRoute();
