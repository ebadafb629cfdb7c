import { booleanAttribute, Component, EventEmitter, Input, Output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

/**
 * A titled part of a record: a card of its own, or a further part of the card it stands in. The frame puts it into the
 * first column; `does` puts it into the second one and `linked` into the third.
 *
 *     <record-section does title="conductor.datos">
 *       <app-input … />
 *       <record-section folds title="atributos.conductor">…</record-section>
 *     </record-section>
 *
 * What is marked `sectionEnd` stands at the end of the title; what is marked `folded` shows, while the section is folded
 * away, what is set in it.
 */
@Component({
  selector: 'record-section',
  imports: [TranslatePipe],
  // The browser would show the key under the pointer.
  host: { '[attr.title]': 'null', class: 'section' },
  template: `
    @if (title) {
      <div class="section-head">
        @if (folds) {
          <button type="button" class="section-title" [attr.aria-expanded]="expanded" (click)="toggle()">
            <i class="chevron chevron-forward" [class.chevron-turned]="expanded"></i>
            {{ title | translate }}
            @if (count !== undefined) {
              <span>( {{ count }} )</span>
            }
          </button>
        } @else {
          <h2 class="section-title">{{ title | translate }}</h2>
        }
        <ng-content select="[sectionEnd]" />
      </div>
    }
    <div class="section-body" [hidden]="isFolded"><ng-content /></div>
    <div class="section-folded" [hidden]="!isFolded"><ng-content select="[folded]" /></div>
  `,
})
export class RecordSection {
  /** Translation key. */
  @Input() title?: string;
  /** How many there are of what the section lists. */
  @Input() count?: number;
  @Input({ transform: booleanAttribute }) folds = false;
  @Input({ transform: booleanAttribute }) expanded = true;
  @Output() readonly expandedChange = new EventEmitter<boolean>();

  get isFolded(): boolean {
    return this.folds && !this.expanded;
  }

  toggle(): void {
    this.expanded = !this.expanded;
    this.expandedChange.emit(this.expanded);
  }
}
