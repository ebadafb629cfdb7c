import { Injectable } from '@angular/core';
import { wrapperOf } from './platform-wrapper';

/** The picture a phone shows while the client starts. */
@Injectable({ providedIn: 'root' })
export class SplashScreenPlugin extends wrapperOf('SplashScreenPlugin') {}
