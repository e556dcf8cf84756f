import { TestDesktop, UseDisk } from '@testing/desktop';

// Simulates a desktop program around the app. Runs in the page before the app's first script.

declare const useDisk: UseDisk;

window.orvaneDesktop = new TestDesktop((...question) => useDisk(...question));
