import type { LocalHostProfile } from "#models/local/host-profile.ts";
import { localModelCatalogue } from "#models/local/local-model-catalogue.ts";
import { findInstalled } from "#models/local/model-selection.ts";

type InstalledModels = Pick<LocalHostProfile, "installedOllamaModels" | "installedModelBytes">;

/** As the download pages count it. */
export function inGb(bytes: number): string {
  return `${(bytes / 1e9).toFixed(1)} GB`;
}

/** Measured for an installed model, else what the catalogue says; "" where nobody knows. */
export function diskSizeOf(model: string, { installedOllamaModels, installedModelBytes }: InstalledModels): string {
  const bytes = installedModelBytes[findInstalled(installedOllamaModels, model) ?? ""];
  return bytes ? inGb(bytes) : (localModelCatalogue.find(({ id }) => id === model)?.downloadSize ?? "");
}
