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
