import { mkdtempSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { WatchedFolder, type FileChanges } from "./watched-folder.ts";

vi.mock("node:fs", async (load) => ({
  ...(await load<typeof import("node:fs")>()),
  watch: () => {
    throw Object.assign(new Error("No watcher is left"), { code: "ENOSPC" });
  },
}));

test("looks for changes itself where the system has no watchers left", async () => {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), "daravor-watch-")));
  writeFileSync(join(folder, "old.js"), "");
  const onChange = vi.fn<(changes: FileChanges) => void>();
  const watched = new WatchedFolder(folder, onChange);
  await watched.settle();
  expect(onChange).not.toHaveBeenCalled();
  for (const name of ["new.js", "vite.config.ts.timestamp-1767090000000-5f3a1c.mjs", "tsup.config.bundled_x1y2.mjs"]) writeFileSync(join(folder, name), "");
  rmSync(join(folder, "old.js"));
  await vi.waitFor(() => expect(onChange).toHaveBeenCalledOnce(), 3_500);
  expect([...(onChange.mock.calls[0]?.[0].keys() ?? [])]).toEqual(["old.js", "new.js"]);
  watched.close();
  rmSync(folder, { recursive: true });
});
