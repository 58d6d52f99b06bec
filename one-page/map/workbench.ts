/**
 * Tools for whoever works on camera and HUD, on request only: `?ktDebug=1` shows the camera's panels, `?dragHud=1` lets
 * the HUD's blocks be moved.
 */
export function installWorkbench(): void {
  const asked = new URLSearchParams(location.search);
  if (asked.get('ktDebug') === '1') {
    void Promise.all([import('./camera-debug.ts'), import('./camera-tune.ts')]).then(([{ installCameraDebug }, { installCameraTune }]) => {
      installCameraDebug();
      installCameraTune();
    });
  }
  if (asked.get('dragHud') === '1') {
    void Promise.all([import('./hud-free-drag.ts'), import('./hud-drag.ts'), import('./map-first.ts')]).then(
      ([{ installHudFreeDrag }, { installHudDrag }, { installMapFirst }]) => {
        installHudFreeDrag();
        installHudDrag();
        installMapFirst();
      },
    );
  }
}
