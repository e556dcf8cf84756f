/**
 * With reduced motion, dialogs open and close with animations of no duration. If a window opens at the same time,
 * browsers don't always report their end, and the dialog would cover the app for ever. The end of an animation of one
 * millisecond is always reported.
 */
export function letInstantAnimationsEnd(): void {
  const { animate } = Element.prototype;
  Element.prototype.animate = function (keyframes, options) {
    const isInstant = typeof options === 'object' && options.duration === 0;

    return animate.call(this, keyframes, isInstant ? { ...options, duration: 1 } : options);
  };
}
