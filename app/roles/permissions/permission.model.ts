import type { Role } from '../role.model';

/** Ordinary permissions withheld, and opt-in ones given; each name also stands for those below it. */
export interface PermissionGrants {
  denied: string[];
  granted: string[];
}

/** A permission, or a folder of them, as the server describes it. */
export interface PermissionTreeNode {
  name: string;
  /** Groups others and is no permission itself. */
  isFolder?: boolean;
  expanded?: boolean;
  children?: (PermissionTreeNode | string)[];
  /** The sibling without which this one makes no sense. */
  dependsOn?: string;
  icon?: string;
  /** Translation keys. */
  display?: string;
  description?: string;
}

export interface PermissionsResponse {
  role: Role;
  /** What this role or user may hold at all; "!" at the end marks the opt-in ones. */
  availables: string[];
  permissions: PermissionGrants;
  tree: (PermissionTreeNode | string)[];
}
