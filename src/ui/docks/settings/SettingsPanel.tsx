// Not built yet.
export function SettingsPanel() {
  return null;
}
