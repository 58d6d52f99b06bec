// Pages elsewhere load this by name and call what it offers. The map engine alone draws the route.
(window.KT2 ??= {}).cleanRouteOwnerApply = () => {};
console.log('[CleanRouteOwner] disabled — kt-clean-map-core is sole authority');
