import { tellWhoListens } from '../actions/walkie.ts';
import { mover } from './life.ts';

/** Drivers who go on duty, or home, come and go on the walkie-talkie. */
export const listeners = mover(({ clock, sandbox }) => {
  const look = () => {
    tellWhoListens(sandbox, false);
    clock.after(60, look);
  };
  look();
});
