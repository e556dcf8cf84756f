// Read by zone.js, which is loaded right after this. Nearly every check changes the page, so its mutation observers must
// not trigger another one.
(window as unknown as Record<string, boolean>)['__Zone_disable_MutationObserver'] = true;
