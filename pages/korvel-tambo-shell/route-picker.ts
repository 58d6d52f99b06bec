/*
 * Sets up the page on which a route is picked and from which the drive starts. Voice waking comes
 * first, followed by the navigation and storage steps, and the picker itself comes last, once the
 * page is ready.
 */
import { installInOrder } from '../../browser/install.ts';
import { mapPage } from '../../browser/map-page.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { installPickerLog } from '../../search/picker/picker-log.ts';
import { installRouteCardComponent } from '../../search/picker/route-card-component.ts';
import { installRoutePicker } from '../../search/picker/route-picker.ts';
import { installSideBar } from '../../search/picker/side-bar.ts';
import { wakeVoiceByTouch } from '../../browser/voice/speech.ts';
import { installData } from '../../shell/data.ts';
import { installNavRouter } from '../../shell/nav-router.ts';
import { installOutbox } from '../../shell/outbox.ts';
import { installRuntime } from '../../shell/runtime.ts';
import { installWayBack } from '../../shell/way-back.ts';
import { installBackButton } from '../../ui/back-button.ts';

// The back button gets its selector and target here, and mapPage() is called only when that step
// runs, after the way back is installed. The picker waits for whenReady, so its work may begin
// after the whole list has been gone through.
installInOrder([
  // The drive begins in this very window.
  ['voice', wakeVoiceByTouch],
  ['way back to the map', installWayBack],
  ['outbox', installOutbox],
  ['back button', () => installBackButton('.kt-back', mapPage())],
  ['storage layer', installData],
  // The bottom bar's own listener takes a tap before the runtime's.
  ['bottom bar', installNavRouter],
  ['runtime', installRuntime],
  ['side bar', installSideBar],
  ['route cards of host pages', installRouteCardComponent],
  ['log overlay', installPickerLog],
  ['route picker', () => whenReady(installRoutePicker)],
]);
