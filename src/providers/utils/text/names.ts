/** Names of the app's own elements, and those by which the framework looks for the program around the app. */
const OF_THE_APP = /^(?:(?:addon|core|ion)-|(?:Capacitor|PhoneGap|phonegap|cordova)$)/;
const PREFIX = 'orvane-text--';

// What is already on the page must not change what a text becomes.
const page = document.implementation.createHTMLDocument();
const form = page.createElement('form');

/**
 * The name or id that an element of a text gets on the page. Browsers let some of them stand in for something else: a
 * picture with the name "title" for the title of the page, a field with the name "submit" for what sends its form.
 */
export function nameOnPage(name: string): string {
  return name in page || name in form || OF_THE_APP.test(name) ? PREFIX + name : name;
}

/** Gives a name back as its author wrote it, or all names in an HTML text. */
export function restoreNames(text: string): string {
  return text.replaceAll(PREFIX, '');
}
