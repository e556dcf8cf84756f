// Runs before every unit test file, in the browser.
import 'zone.js';
