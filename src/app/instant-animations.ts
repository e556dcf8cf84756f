/**
 * Where nothing may move, dialogs come and go by animations without a duration. Browsers don't always tell the end of such
 * a one when a window opens just then, and the dialog would cover the app for ever. One of a millisecond always ends.
 */
export function letInstantAnimationsEnd(): void {
  const { animate } = Element.prototype;
  Element.prototype.animate = function (keyframes, options) {
    const isInstant = typeof options === 'object' && options.duration === 0;

    return animate.call(this, keyframes, isInstant ? { ...options, duration: 1 } : options);
  };
}
