/*
 * Sets up the search page on top of the way back, outbox, shared records and runtime. The sweep of
 * far rows comes last, after the search page whose rows it deals with.
 */
import { installInOrder } from '../../browser/install.ts';
import { installFarRowSweep } from '../../search/far-rows.ts';
import { installSearchPage } from '../../search/search-page.ts';
import { installData } from '../../shell/data.ts';
import { installNavRouter } from '../../shell/nav-router.ts';
import { installOutbox } from '../../shell/outbox.ts';
import { installRuntime } from '../../shell/runtime.ts';
import { installWayBack } from '../../shell/way-back.ts';

installInOrder([
  ['way back to the map', installWayBack],
  ['outbox', installOutbox],
  ['shared records', installData],
  ['runtime', installRuntime],
  ['search', installSearchPage],
  ['bottom bar', installNavRouter],
  ['far rows', installFarRowSweep],
]);
