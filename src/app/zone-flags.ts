// Read by zone.js, which comes right after. The page changes with nearly every check: its observers must not cause another one.
(window as unknown as Record<string, boolean>)['__Zone_disable_MutationObserver'] = true;
