import { writeFileSync } from "node:fs";
import { join, relative } from "node:path";
import type { Plugin, Rollup } from "vite";

/**
 * Notes what opening the built page loads: its scripts, and each package with the imports that lead to it.
 * The note lies beside the page's folder, so that it isn't served.
 */
export function noteFirstLoad(): Plugin {
  return {
    name: "note-first-load",
    apply: "build",
    writeBundle({ dir = "" }, bundle) {
      const chunks = Object.values(bundle).filter((output) => output.type === "chunk");
      const entry = chunks.find(({ facadeModuleId }) => facadeModuleId?.endsWith("/index.html"));
      if (!entry?.facadeModuleId) throw new Error("The build has no index.html.");
      const scripts = new Set([entry]);
      for (const { imports } of scripts) {
        for (const chunk of chunks) if (imports.includes(chunk.fileName)) scripts.add(chunk);
      }
      const importers = findImporters(entry.facadeModuleId, (id) => this.getModuleInfo(id)?.importedIds ?? []);
      const packages: Record<string, string[]> = {};
      for (const module of [...scripts].flatMap(modulesWithCode)) {
        const road = [module];
        for (let importer = importers.get(module); importer; importer = importers.get(importer)) road.unshift(importer);
        const firstForeign = road.findIndex(packageOf);
        const name = packageOf(road[firstForeign]);
        if (name) packages[name] ??= road.slice(1, firstForeign).map((id) => relative(".", id));
      }
      const note = { scripts: [...scripts].map(({ fileName }) => fileName), packages };
      writeFileSync(join(dir, "../first-load.json"), JSON.stringify(note, null, 2));
    },
  };
}

/** Each module with the one that imports it on the shortest way from the entry. */
function findImporters(entry: string, importsOf: (id: string) => readonly string[]): Map<string, string | null> {
  const importers = new Map<string, string | null>([[entry, null]]);
  for (const id of importers.keys()) {
    for (const imported of importsOf(id)) if (!importers.has(imported)) importers.set(imported, id);
  }
  return importers;
}

function modulesWithCode({ modules }: Rollup.OutputChunk): string[] {
  return Object.entries(modules).flatMap(([id, { renderedLength }]) => (renderedLength > 0 ? id : []));
}

function packageOf(id = ""): string | undefined {
  return /.*\/node_modules\/((?:@[^/]+\/)?[^/]+)/.exec(id)?.[1];
}
