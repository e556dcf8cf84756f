import { InjectionToken } from '@angular/core';
import { Observable } from 'rxjs';

/** Tells when a recording begins (true) and ends (false). The upload feature provides it. */
export const CORE_AUDIO_CAPTURE = new InjectionToken<Observable<boolean>>('CORE_AUDIO_CAPTURE');
