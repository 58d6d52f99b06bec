/** Older modules ask this object which view is shown. Switching belongs to the surface crossfade alone. */
export function installLayerController(): void {
  const nothing = () => {};
  window.KTLayerController = {
    toEyeView: nothing,
    toMapView: nothing,
    blend: nothing,
    currentView: () => window.S?.view || 'map',
    neutralized: true,
  };
  console.log('[KTLayerController] neutralized — map-v10 setView owns layer switching');
}
