import { Injectable } from '@angular/core';
import { wrapperOf } from './platform-wrapper';

/** Text size of a phone's web view; 1 is 100 %. */
@Injectable({ providedIn: 'root' })
export class TextZoomPlugin extends wrapperOf('TextZoomPlugin') {}
