import { HttpEvent, HttpHandler, HttpInterceptor, HttpRequest } from '@angular/common/http';
import { Injectable } from '@angular/core';
import { Observable } from 'rxjs';

/** Sends every request as a form, because sites can't read other bodies. */
@Injectable()
export class CoreInterceptor implements HttpInterceptor {
  /**
   * Converts a record or list to form data. The site converts names such as "options[0][name]" back to lists and records.
   */
  static serialize(data: object): string {
    const text = Object.entries(data)
      .map(([name, value]) => serializeField(name, value))
      .join('');

    return text.slice(0, -1);
  }

  intercept(req: HttpRequest<any>, next: HttpHandler): Observable<HttpEvent<any>> {
    const isStructured = typeof req.body === 'object' && !(req.body instanceof Blob);

    return next.handle(
      req.clone({
        setHeaders: { 'Content-Type': 'application/x-www-form-urlencoded' },
        body: isStructured ? CoreInterceptor.serialize(req.body ?? {}) : req.body,
      }),
    );
  }
}

/** Each element ends with "&", even one without a value: sites have always received this form. */
function serializeField(name: string, value: unknown): string {
  if (value === undefined || value === null) {
    return '';
  }
  if (typeof value === 'object') {
    return Object.entries(value)
      .map(([key, element]) => `${CoreInterceptor.serialize({ [`${name}[${key}]`]: element })}&`)
      .join('');
  }

  return `${encodeURIComponent(name)}=${encodeURIComponent(String(value))}&`;
}
