import type { VaultOperations } from "#common/operations/vault-operations.ts";

interface Origin {
  providerId: string;
  name: string;
  url: string;
  companyName: string;
}

/** Puts what the service says are secrets into the vault, and their handles in their place. Changes the answer. */
export async function keepSecretsOf(data: unknown, paths: readonly string[], origin: Origin, vault: Pick<VaultOperations, "vaultSave">): Promise<string[]> {
  const handles: string[] = [];
  for (const path of paths) {
    for (const { holder, name } of placesAt(data, path.split("."))) {
      const secret = holder[name];
      if (typeof secret !== "string" || !secret) continue;
      // Two secrets of one answer must not pass for the same, nor one for two when it is read again.
      const label = [holder["id"], holder["sitekey"], holder["name"]].find((value) => value !== undefined && value !== null && value !== "") ?? `${Date.now()} ${handles.length}`;
      const id = `${origin.providerId}_${name}_${String(label)}`.replace(/\s+/g, "_");
      await vault.vaultSave({
        id, siteName: `${origin.name} ${name} ${String(label)}`, url: origin.url, username: name, password: secret, entryType: "secret_token", companyName: origin.companyName,
      });
      holder[name] = `[in the vault as ${id}]`;
      handles.push(id);
    }
  }
  return handles;
}

/** "[]" after a name stands for each entry of its list. */
function placesAt(node: unknown, [step = "", ...rest]: readonly string[]): { holder: Record<string, unknown>; name: string }[] {
  if (typeof node !== "object" || node === null) return [];
  const holder = node as Record<string, unknown>;
  const name = step.replace(/\[\]$/, "");
  if (rest.length === 0) return [{ holder, name }];
  const next = holder[name];
  return (Array.isArray(next) ? next : [next]).flatMap((entry) => placesAt(entry, rest));
}
