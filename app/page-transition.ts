import type { AnimationBuilder } from '@ionic/angular';
import { createAnimation } from '@ionic/core/components';

const TRANSITION_MS = 120;

/** One page gives way to the next without a show: whoever opens two hundred records a day waits for none. */
export const pageTransition: AnimationBuilder = (_outlet, { enteringEl, leavingEl, direction }) => {
  const entering = createAnimation().addElement(enteringEl).beforeRemoveClass('ion-page-invisible');
  const transition = createAnimation()
    .duration(TRANSITION_MS)
    .easing('ease-out')
    .fill('both')
    .addAnimation(entering);
  if (direction !== 'back') entering.fromTo('opacity', 0.2, 1);
  else if (leavingEl) {
    transition.addAnimation(createAnimation().addElement(leavingEl).fromTo('opacity', 1, 0));
  }
  return transition;
};
