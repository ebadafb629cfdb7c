import { Directive, Input } from '@angular/core';
import type { UntypedFormGroup } from '@angular/forms';
import { ApiService } from '@core/api/api.service';
import { AbstractComponent } from '@core/base/abstract-component';
import { focusOn } from '@core/base/page-focus';
import { EntityModel } from '@core/entity/entity-model';
import type { EntityRow, EntitySchema } from '@core/entity/entity-schema';

/** The base of the advanced searches: the schema's search form, which comes back to the list as its value. */
@Directive()
export abstract class AbstractSearchComponent<Row extends EntityRow = EntityRow> extends AbstractComponent {
  abstract readonly schema: EntitySchema<Row>;

  private builtModel?: EntityModel<Row>;
  private ownForm?: UntypedFormGroup;

  get model(): EntityModel<Row> {
    return (this.builtModel ??= new EntityModel<Row>(this.schema, this.translate));
  }
  /** Fresh at every opening, since the model is a copy of the schema. */
  get frm(): UntypedFormGroup {
    return (this.ownForm ??= this.createForm());
  }
  get api(): ApiService {
    return this.injector.get(ApiService);
  }

  private createForm(): UntypedFormGroup {
    const frm = this.model.list.filter?.frm;
    if (!frm)
      throw new Error(`El esquema de '${this.model.name.plural}' no declara el formulario de búsqueda.`);
    this.createFormControlGetters(frm);
    return frm;
  }

  /** The values to start from; nothing empties the form. */
  @Input() set filter(values: Record<string, unknown> | null | undefined) {
    if (values) this.frm.patchValue(values);
    else this.frm.reset();
  }

  /** Whether the form may be sent. */
  get isValid(): boolean {
    return this.frm.valid;
  }

  /** Most searches are a few words. */
  override focusToDo(): boolean {
    const words = this.elementRef.nativeElement.querySelector<HTMLElement>('[formcontrolname=words] input');
    return focusOn(words) || super.focusToDo();
  }

  onSubmit(form: UntypedFormGroup = this.frm): void {
    if (this.isValid) void this.close(form.value);
  }

  dismiss(): void {
    void this.close();
  }
}
