/*
 * Shows and edits the permissions of one role or one user, as named by the query parameters.
 * Loading builds a PermissionTree, and toggles change only that tree until it is saved. Saving
 * first reads the permissions again and carries the local changes over to them, then stores the
 * result. For the screen the tree is flattened into `lines`, and mouse and keyboard handlers work
 * on the nodes of those lines.
 */
import { booleanAttribute, Component, inject, Input } from '@angular/core';
import { AbstractComponent } from '@core/base/abstract-component';
import { PageHeader } from '@core/pages/header/page-header.component';
import { UnsavedChangesGuard } from '@core/pages/unsaved-changes.guard';
import { ChevronForwardDownComponent } from '@core/widgets/chevron-forward-down.component';
import { ChevronUpDownComponent } from '@core/widgets/chevron-up-down.component';
import { IonButton, IonContent, IonFooter, IonIcon, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { firstValueFrom } from 'rxjs';
import type { Role } from '../role.model';
import { type PermissionsKind, RolesService } from '../roles.service';
import { type PermissionNode, PermissionTree } from './permission-tree';

/** What a role, or one user beyond their role, may do. */
@Component({
  selector: 'app-permissions',
  imports: [
    ChevronForwardDownComponent,
    ChevronUpDownComponent,
    IonButton,
    IonContent,
    IonFooter,
    IonIcon,
    IonToolbar,
    PageHeader,
    TranslatePipe,
  ],
  templateUrl: './permissions.page.html',
  styleUrl: './permissions.page.css',
})
export class PermissionsPage extends AbstractComponent {
  @Input({ transform: booleanAttribute }) set isEmbeded(isEmbeded: boolean) {
    this.embeded = isEmbeded;
  }
  @Input() idRole?: number;
  @Input() idUser?: number;
  @Input() userName = '';
  role?: Role;
  tree?: PermissionTree;
  loading = false;
  expandedAll = false;
  /** The last save, which may still be on its way. */
  saveInProgress?: Promise<unknown>;
  private readonly service = inject(RolesService);

  override ngOnInit(): void {
    super.ngOnInit();
    // Registers the page with the guard; `hasUnsavedChanges`, `canSaveChanges` and `saveChanges`
    // below answer for its unsaved state.
    this.subscriptions.push(this.injector.get(UnsavedChangesGuard).watch(this));
    const { idRole, idUser, userName } = this.route.snapshot.queryParams;
    // A missing, zero or non-numeric id becomes undefined, so the test below sees it as not given.
    this.idRole = Number(idRole) || undefined;
    this.idUser = Number(idUser) || undefined;
    this.userName = userName ?? '';
    // One or the other: whose permissions would they be?
    if (!this.idRole === !this.idUser) void this.close();
    else void this.load();
  }

  /**
   * The `!` rests on `ngOnInit`, which loads only when exactly one of the two ids is set. Role 5
   * gives `['Role', 5]`, spread as the first arguments of the service calls.
   */
  private get whose(): [PermissionsKind, number] {
    return this.idRole ? ['Role', this.idRole] : ['User', this.idUser!];
  }

  private async load() {
    this.loading = true;
    try {
      const answer = await firstValueFrom(this.service.loadPermissions(...this.whose));
      this.role = answer.role;
      this.tree = new PermissionTree(answer);
    } catch (error) {
      // The tree stays undefined after a failed first load, which leaves `lines` empty and
      // `hasChanges` false.
      void this.tellFailure(error);
    } finally {
      this.loading = false;
    }
  }

  // Unsaved changes

  get hasChanges(): boolean {
    return !!this.tree?.hasChanges;
  }
  hasUnsavedChanges(): boolean {
    return this.hasChanges;
  }
  canSaveChanges(): boolean {
    return this.hasChanges;
  }

  /** Fails when the permissions could not be stored; the changes stay then. */
  async saveChanges(): Promise<boolean> {
    if (!this.tree) return true;
    this.loading = true;
    try {
      // Somebody else may have withdrawn some of them since they were read.
      const newest = await firstValueFrom(this.service.loadPermissions(...this.whose));
      // The joined tree replaces the shown one before it is stored. If storing fails, the page
      // keeps the local changes on top of the newest permissions, ready for another try.
      const tree = (this.tree = this.tree.onNewest(newest));
      // Holds on to exactly what is sent. A toggle during the request gives the tree a new grants
      // object, and marking this older one as saved leaves that toggle as an unsaved change.
      const { grants } = tree;
      await this.service.savePermissions(...this.whose, grants);
      tree.saved(grants);
      return true;
    } finally {
      this.loading = false;
    }
  }

  /**
   * Reports a failure here, whereas whoever calls `saveChanges` directly receives the rejection.
   */
  save(): void {
    this.saveInProgress = this.saveChanges().catch((error: unknown) => this.tellFailure(error));
  }

  // The tree on screen

  /** The nodes whose branches are open, one line each. */
  get lines(): PermissionNode[] {
    // A closed branch adds just its own line. With "trips" closed beside "users" there are two
    // lines; opening it adds its direct children, and theirs only where those are open too.
    const open = (nodes: readonly PermissionNode[]): PermissionNode[] =>
      nodes.flatMap((node) => [node, ...(node.expanded ? open(node.children) : [])]);
    return open(this.tree?.nodes ?? []);
  }

  label({ display, name }: PermissionNode): string {
    return display || `permissions.${name}`;
  }

  expandAll(): void {
    this.expandedAll = !this.expandedAll;
    this.tree?.expandAll(this.expandedAll);
  }

  /**
   * The opener works on disabled nodes as well, while a click on a disabled check does nothing. A
   * click anywhere else on the line follows `openOrToggle`.
   */
  choose({ target }: Event, node: PermissionNode): void {
    const part = (target as Element).closest('.opener, .check');
    if (part?.matches('.opener')) node.expanded = !node.expanded;
    else if (!part) this.openOrToggle(node);
    else if (node.enabled) this.tree!.toggle(node);
  }

  /** The first tap on a closed branch opens it; the next one selects. */
  openOrToggle(node: PermissionNode): void {
    // Folders and disabled nodes only ever open and close here. Selecting is left to leaves and to
    // branches that are already open.
    const { children, enabled, expanded, isFolder } = node;
    if (isFolder || !enabled || (!expanded && children.length)) node.expanded = !expanded;
    else this.tree!.toggle(node);
  }

  move(event: KeyboardEvent, node: PermissionNode): void {
    const line = event.currentTarget as HTMLElement;
    const { children, enabled, expanded, isFolder, parent } = node;
    const focus = (other?: Element | null) => (other as HTMLElement | null | undefined)?.focus();
    const keys: Record<string, () => void> = {
      ArrowDown: () => focus(line.nextElementSibling),
      ArrowUp: () => focus(line.previousElementSibling),
      // The line after an open branch is its first child, so Right opens first and steps in on the
      // next press.
      ArrowRight: () => (expanded ? focus(line.nextElementSibling) : (node.expanded = !!children.length)),
      ArrowLeft: () => {
        // Leaves on the first level can be marked expanded too, hence the test for children.
        // Otherwise Left moves to the parent, whose place in `lines` must match its place among
        // the sibling elements; without a parent the index is -1 and the focus stays.
        if (expanded && children.length) node.expanded = false;
        else focus(line.parentElement?.children[this.lines.indexOf(parent!)]);
      },
      ' ': () => (isFolder || !enabled ? this.openOrToggle(node) : this.tree!.toggle(node)),
      Enter: () => this.openOrToggle(node),
    };
    // Keys not listed keep their normal effect in the browser, such as Tab.
    if (!Object.hasOwn(keys, event.key)) return;
    event.preventDefault();
    keys[event.key]();
  }
}
