import { TestDesktop, UseDisk } from '@testing/desktop';

// Stands in for a desktop program around the app: runs in the page before the app's first script.

declare const useDisk: UseDisk;

window.orvaneDesktop = new TestDesktop((...question) => useDisk(...question));
