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

/** Lists on the way, and one that is the whole answer, stand for each of their entries. */
function placesAt(node: unknown, path: readonly string[]): { holder: Record<string, unknown>; name: string }[] {
  if (Array.isArray(node)) return node.flatMap((entry) => placesAt(entry, path));
  if (typeof node !== "object" || node === null) return [];
  const [step = "", ...rest] = path;
  const holder = node as Record<string, unknown>;
  const name = step.replace(/\[\]$/, "");
  return rest.length === 0 ? [{ holder, name }] : placesAt(holder[name], rest);
}
