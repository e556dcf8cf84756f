import { ChangeDetectorRef, ElementRef } from '@angular/core';

/** Services that a component needs if a test creates it without its template. */
export default [
  { provide: ElementRef, useFactory: () => new ElementRef(document.body) },
  { provide: ChangeDetectorRef, useValue: { detectChanges: () => undefined } },
];
