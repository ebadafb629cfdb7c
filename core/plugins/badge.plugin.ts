import { Injectable } from '@angular/core';
import { wrapperOf } from './platform-wrapper';

/** The unattended count on the application's icon. */
@Injectable({ providedIn: 'root' })
export class BadgePlugin extends wrapperOf('BadgePlugin') {}
