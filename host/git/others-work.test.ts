import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import { data, git, prepareEmptyProject, project, write } from "../../tests/world/projects/empty-project.ts";
import { gitFamily } from "./git-family.ts";

prepareEmptyProject();

it("tells the work of others from what was made in the folder, whoever signs it", async () => {
  const { gitFindOthersWork, gitReadSource } = gitFamily(data)();
  const commit = (name: string, ...how: string[]) => {
    write({ [name]: name });
    git("add", name);
    git("commit", "-qm", name, ...how);
  };
  git("init", "-q", "-b", "main");
  expect(await gitReadSource({ cwd: project })).toMatchObject({ upstream: "", server: "", authors: [] });
  commit("cart.js");
  const server = join(data.path, "server.git");
  git("clone", "-q", "--bare", project, server);
  git("remote", "add", "origin", server);
  git("fetch", "-q");
  git("branch", "-q", "-u", "origin/main");
  expect(await gitReadSource({ cwd: project })).toMatchObject({ upstream: "origin/main", server });

  // Somebody else's clone, under the owner's own name.
  const theirs = join(data.path, "theirs");
  git("clone", "-q", server, theirs);
  git("-C", theirs, "checkout", "-q", "-b", "mint");
  git("-C", theirs, "commit", "-q", "--allow-empty", "-m", "Mint");
  git("-C", theirs, "push", "-q", "origin", "mint");
  git("fetch", "-q");
  git("checkout", "-q", "-b", "own");
  commit("own.js", "--author=Tom <tom@tea.test>");
  git("checkout", "-q", "main");

  const find = async (names: string[], known: string[] = []) => gitFindOthersWork({ cwd: project, names, known });
  for (const names of [["mint"], ["origin/mint"], ["main..origin/mint"], ["own", "mint"]]) expect(await find(names), names.join(" ")).toMatchObject({ ok: true, commits: 1 });
  for (const names of [["own"], ["main"], ["cart.js"], ["--all"], ["nothing"]]) expect(await find(names), names.join(" ")).toMatchObject({ ok: true, commits: 0 });
  expect(await find(["origin/mint"], ["origin/mint"])).toMatchObject({ commits: 0 });
});

it("tells the files that others' commits have changed since, and not those of the owner's own", async () => {
  const { gitFindOthersFiles } = gitFamily(data)();
  const commit = () => {
    git("add", ".");
    git("commit", "-qm", "Work");
  };
  const [server, theirs] = [join(data.path, "server.git"), join(data.path, "theirs")];
  const find = async (since: string, cwd = project) => gitFindOthersFiles({ cwd, since });
  expect(await find("")).toEqual({ ok: true, head: "", files: [], authors: [] });
  git("init", "-q", "-b", "main");
  write({ "cart.js": "1", "lib/pay.js": "1" });
  commit();
  git("clone", "-q", "--bare", project, server);
  git("clone", "-q", server, theirs);
  const start = git("rev-parse", "HEAD").trim();
  write({ "cart.js": "2" });
  commit();
  expect(await find(start)).toMatchObject({ ok: true, files: [] });

  writeFileSync(join(theirs, "lib/pay.js"), "2");
  writeFileSync(join(theirs, "Übersicht.md"), "2");
  git("-C", theirs, "-c", "user.name=Tom", "commit", "-qam", "Pay");
  git("-C", theirs, "add", ".");
  git("-C", theirs, "-c", "user.name=Tom", "commit", "-qm", "Overview");
  git("-C", theirs, "push", "-q");
  git("pull", "-q", "--no-rebase", "--no-edit", server, "main");
  const now = git("rev-parse", "HEAD").trim();
  expect(await find(start)).toEqual({ ok: true, head: now, files: ["Übersicht.md", "lib/pay.js"], authors: ["Tom"] });
  expect(await find(start, join(project, "lib"))).toMatchObject({ files: ["pay.js"] });
  expect([await find(now), await find("")]).toEqual([now, now].map((head) => ({ ok: true, head, files: [], authors: [] })));
});
