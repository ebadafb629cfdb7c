import { Component } from '@angular/core';

/** A sleeping city and one taxi's way through it, in the colours of the theme. */
@Component({
  selector: 'street-map',
  template: `
    <svg viewBox="0 0 600 800" preserveAspectRatio="xMidYMin slice">
      <g class="streets">
        <path
          d="M-40 96 640-24M-40 178 640 58M-40 292 640 172M-40 372 640 252M-40 470 640 350M-40 586 640 466M-40 664 640 544M-40 772 640 652M-40 868 640 748"
        />
        <path
          d="M-46 20 102 860M48-20 202 860M122-20 276 860M232-20 386 860M306-20 460 860M414-20 568 860M500-20 654 860"
        />
      </g>
      <path class="avenue" d="M-40 742C140 620 190 520 300 440S480 250 640 130" />
      <path
        pathLength="1"
        class="way"
        d="M176 736 156 628Q154 618 164 616L244 602Q254 600 252 590L222 418Q220 408 230 406L384 379Q394 377 392 367L352 136"
      />
      <circle class="start" cx="177" cy="742" r="8" />
      <path class="goal" d="M350 134c-14-21-24-34-24-48a24 24 0 0 1 48 0c0 14-10 27-24 48Z" />
      <circle class="eye" cx="350" cy="86" r="8" />
    </svg>
  `,
  styles: `
    :host {
      background: var(--header-background-color, #000);
      color: var(--header-text-color, #fff);
      display: block;
    }
    svg {
      display: block;
      fill: none;
      height: 100%;
      width: 100%;
    }
    .streets,
    .avenue {
      stroke: currentColor;
    }
    .streets {
      opacity: 0.09;
      stroke-width: 3;
    }
    .avenue {
      opacity: 0.1;
      stroke-width: 18;
    }
    .way,
    .start {
      stroke: var(--ion-color-primary);
      stroke-linecap: round;
      stroke-width: 5;
    }
    .way {
      animation: travel 1.4s ease-out;
      stroke-dasharray: 1;
    }
    .start,
    .eye {
      fill: var(--header-background-color, #000);
    }
    .goal {
      fill: var(--ion-color-primary);
    }
    @keyframes travel {
      from {
        stroke-dashoffset: 1;
      }
    }
    @media (prefers-reduced-motion: reduce) {
      .way {
        animation: none;
      }
    }
  `,
})
export class StreetMap {}
