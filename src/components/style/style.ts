import { Component, ElementRef, Input, OnChanges, inject } from '@angular/core';
import { scopeStyles } from './scope-styles';

/** Applies a style sheet of the site to one part of the page. */
@Component({ selector: 'core-style', template: '' })
export class CoreStyleComponent implements OnChanges {
  @Input() css?: string;
  /** A selector for that part. */
  @Input() prefix?: string;

  private readonly element: HTMLElement = inject(ElementRef).nativeElement;

  ngOnChanges(): void {
    const style = document.createElement('style');
    style.textContent = this.css ? scopeStyles(this.css, this.prefix) : '';
    this.element.replaceChildren(style);
  }
}
