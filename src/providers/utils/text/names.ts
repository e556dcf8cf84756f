/** Names of the app's own elements, and names by which the framework detects the native app. */
const OF_THE_APP = /^(?:(?:addon|core|ion)-|(?:Capacitor|PhoneGap|phonegap|cordova)$)/;
const PREFIX = 'orvane-text--';

// An empty document: the result must not depend on the elements of the current page.
const page = document.implementation.createHTMLDocument();
const form = page.createElement('form');

/**
 * The name or id that an element of a text gets on the page. Browsers make elements available as properties under some
 * names: an image with the name "title" would hide the title of the document, a field with the name "submit" the method
 * that sends the form.
 */
export function nameOnPage(name: string): string {
  return name in page || name in form || OF_THE_APP.test(name) ? PREFIX + name : name;
}

/** Restores the original name, or all names in an HTML text. */
export function restoreNames(text: string): string {
  return text.replaceAll(PREFIX, '');
}
