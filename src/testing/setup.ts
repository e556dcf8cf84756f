// Runs before every unit test file, in the browser.
import 'zone.js';
import { useOwnIcons } from '@components/icon/icon-set';

useOwnIcons();
