/** As whom the owner looks at his app. */
export const previewRoles = [
  { role: "owner", label: "Owner" },
  { role: "admin", label: "Admin" },
  { role: "member", label: "Member" },
  { role: "guest", label: "Guest" },
] as const;

export type PreviewRole = (typeof previewRoles)[number]["role"];

/** Anything else counts as the owner. */
export function asPreviewRole(name: string | undefined): PreviewRole {
  return previewRoles.find(({ role }) => role === name)?.role ?? "owner";
}

/** Each role has its own cookies and storage, so that it can stay signed in. */
export function partitionOfRole(role: PreviewRole): string {
  return `persist:acct_role_${role}`;
}
