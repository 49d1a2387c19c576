import type { ProviderId } from "#settings/app-settings.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { showToast, toasts } from "../../../kit/overlays/show-toast.ts";
import { changeProvider } from "./provider-changes.ts";

/** After a key was removed or another took its place: providers show each only once. */
export function offerKeyBack(id: ProviderId, before: string): void {
  const now = loadSettings().providers[id].apiKey;
  if (!before.trim() || before === now) return;
  const text = `The key for ${ProviderCatalog[id].name} is ${now ? "replaced" : "removed"}.`;
  // Of several tries, the first has replaced the one that worked.
  const first = toasts.getState().find((toast) => toast.text === text);
  showToast(text, { undo: first?.undo ?? (() => void changeProvider(id, { apiKey: before })) });
}
