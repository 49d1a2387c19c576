import { mkdtempSync, realpathSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { WatchedFolder } from "./watched-folder.ts";

vi.mock("node:fs", async (load) => ({
  ...(await load<typeof import("node:fs")>()),
  watch: () => {
    throw Object.assign(new Error("No watcher is left"), { code: "ENOSPC" });
  },
}));

test("looks for changes itself where the system has no watchers left", async () => {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), "daravor-watch-")));
  let map = {};
  const onChange = vi.fn();
  const watched = new WatchedFolder(folder, { onChange, look: async () => map });
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(onChange).not.toHaveBeenCalled();
  map = {};
  await vi.waitFor(() => expect(onChange).toHaveBeenCalledOnce(), 2_500);
  watched.close();
  rmSync(folder, { recursive: true });
});
