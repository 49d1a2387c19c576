/*
 * Runs the idea operations against an in-memory database and two folders registered as projects.
 * The one test is a single story told in order: each step relies on the rows that earlier steps
 * left, from plain saves through merged changes to a deletion and a late save. Moving a step
 * changes what the later expectations see.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import type { IdeaCard } from "#common/operations/idea-operations.ts";
import { noteChanges } from "#common/stored/merge-copies.ts";
import { openDatabase } from "../data/database.ts";
import { ProjectRegistry } from "../projects/project-registry.ts";
import { ideaFamily } from "./idea-family.ts";

/**
 * `more` is spread last, so a test names just the fields it cares about and may override any
 * default.
 */
const idea = (id: string, more: Partial<IdeaCard> = {}): IdeaCard => ({
  id, scope: "project", tray: "inbox", status: "unassigned", title: id, note: "", pinnedSectionSlug: null, pinnedSectionTitle: null, starred: false,
  tags: [], swatches: [], goldMarkup: [], createdAt: 1, updatedAt: 1, ...more,
});

test("each project has its own ideas, some belong to none, and a picture outlasts a change by a page that doesn't have it", async () => {
  // On a Mac the temporary folder lies behind a symbolic link, so its real path is taken before
  // projects are opened in it.
  const place = realpathSync(mkdtempSync(join(tmpdir(), "daravor-ideas-")));
  onTestFinished(() => rmSync(place, { recursive: true }));
  const { database } = openDatabase(":memory:");
  const projects = new ProjectRegistry(database, join(place, "data"));
  const [tea, coffee] = ["tea", "coffee"].map((name) => join(place, name)) as [string, string];
  for (const folder of [tea, coffee]) {
    mkdirSync(folder);
    projects.openFolder(folder);
  }
  const ideas = ideaFamily(database, projects)();
  // Gives the titles, or the error text when the listing fails, so the same helper serves the
  // check of an unknown folder at the end.
  const titles = async (cwd: string, scope: IdeaCard["scope"] = "project") => {
    const listed = await ideas.ideaBucketList({ cwd, scope });
    return listed.ok ? listed.cards.map(({ title }) => title) : listed.error;
  };

  await ideas.ideaBucketSave({ cwd: tea, scope: "project", card: idea("wrap", { imageDataUrl: "data:image/png;base64,AA" }) });
  await ideas.ideaBucketSave({ cwd: tea, scope: "project", card: idea("cups") });
  await ideas.ideaBucketSave({ cwd: tea, scope: "global", card: idea("dark") });
  // This copy carries no picture, and its later times stand at `starred` and `updatedAt`. The
  // merge must take the star and keep the stored picture.
  const starred = await ideas.ideaBucketSave({ cwd: tea, scope: "project", card: idea("wrap", { starred: true, updatedAt: 2, partTimes: { "": 1, starred: 2, updatedAt: 2 } }) });
  expect(starred).toMatchObject({ card: { starred: true, imageDataUrl: "data:image/png;base64,AA" } });
  // "wrap" comes before "cups" although it was first saved earlier, because starring it saved it
  // again.
  expect([await titles(tea), await titles(coffee), await titles(coffee, "global")]).toEqual([["wrap", "cups"], [], ["dark"]]);

  // Two browsers draw on the same picture, neither having heard of the other's line.
  const dark = idea("dark", { goldMarkup: [{ id: "before", points: [] }], partTimes: 1 });
  for (const id of ["here", "there"]) {
    // Both passes start from the same `dark`, so the second copy lacks the line of the first.
    // Replacing the record instead of merging would lose "here".
    await ideas.ideaBucketSave({ cwd: tea, scope: "global", card: noteChanges(dark, { ...dark, goldMarkup: [...dark.goldMarkup, { id, points: [] }] }) });
  }
  const drawn = await ideas.ideaBucketList({ cwd: tea, scope: "global" });
  expect(drawn.ok && drawn.cards[0]?.goldMarkup.map(({ id }) => id).toSorted()).toEqual(["before", "here", "there"]);

  // There is no "wrap" under the coffee project, so this delete finds nothing and the tea project
  // keeps its own.
  await ideas.ideaBucketDelete({ cwd: coffee, scope: "project", id: "wrap" });
  await ideas.ideaBucketDelete({ cwd: tea, scope: "project", id: "cups" });
  expect(await titles(tea)).toEqual(["wrap"]);
  // From a window that hasn't heard of it.
  expect(await ideas.ideaBucketSave({ cwd: tea, scope: "project", card: idea("cups", { starred: true, updatedAt: 3 }) })).toEqual({ ok: true, card: null });
  expect(await titles(tea)).toEqual(["wrap"]);
  // A folder that was never opened as a project gives an error text instead of an empty list.
  expect(await titles(join(place, "elsewhere"))).toEqual(expect.stringMatching(/\w/));
});
