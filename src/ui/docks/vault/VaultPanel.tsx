// Not built yet.
export function VaultPanel() {
  return null;
}
