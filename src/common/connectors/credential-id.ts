/** Project ids and company names that name one workspace become alike; project ids stay as they are. */
export function normalizeWorkspaceId(workspace: string): string {
  return workspace.trim().toLowerCase().replace(/[^a-z\d_-]+/g, "_") || "default";
}

/** Under this id the vault keeps the key of a service for a workspace. */
export function credentialIdOf(workspaceId: string, providerId: string): string {
  return `api_${normalizeWorkspaceId(workspaceId)}_${providerId}`;
}

/** The vault gives its other entries ids of their own kind. */
export function isCredentialId(id: string): boolean {
  return id.startsWith("api_");
}
