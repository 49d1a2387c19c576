/*
 * Exercises the desktop app operations as a caller would: scanning, running a script and stopping
 * it. Programs are looked for with a folder of the test world first on PATH, and a server started
 * within the test answers for OBS Studio. Before each test the hooks set up a fresh temporary
 * folder and fresh operations, so a file written in one test can't count as output in another.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { fileURLToPath } from "node:url";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { startObsStudio } from "../../tests/world/obs-studio.ts";
import type { DesktopAppOperations } from "#common/operations/desktop-app-operations.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import { RunningPrograms } from "../programs/running-programs.ts";
import { findProgram } from "../programs/find-program.ts";
import { desktopAppFamily } from "./desktop-app-family.ts";

let folder: string;
let apps: DesktopAppOperations;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "apps-"));
  // Placed first, so a search along PATH meets this folder's programs before others of the same
  // name.
  vi.stubEnv("PATH", `${fileURLToPath(new URL("../../tests/world/home/programs", import.meta.url))}${delimiter}${process.env["PATH"]}`);
  apps = desktopAppFamily(join(folder, "scripts"), new RunningPrograms(join(folder, "running")))({} as PageWindow) as DesktopAppOperations;
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

/**
 * The fixed runId is what the stopping test names to end its script.
 */
const run = (app: string, scriptContent: string, outputPath?: string) => apps.desktopBridgeRunScript({ app, scriptContent, outputPath, cwd: folder, runId: "run" });

it("tells which programs are here", async () => {
  const { apps: found } = await apps.desktopBridgeScanApps();
  expect(found).toHaveLength(13);
  expect(found.filter(({ installed }) => installed).map(({ id }) => id)).toEqual(expect.arrayContaining(["blender", "freecad"]));
  expect(await run("premiere", "alert(1)")).toMatchObject({ ok: false, stderr: expect.stringContaining("can't run scripts") });
});

it.each(["blender", "freecad"])("counts a script as done in %s only when it is", async (app) => {
  expect(await run(app, 'import os\nprint("größer \\"ok\\"")\nopen(os.environ["STUDIO_OUTPUT"], "w").close()', "cup.glb")).toMatchObject({
    ok: true, stdout: expect.stringContaining('größer "ok"'), outputPath: join(folder, "cup.glb"),
  });
  // Blender tells this through its exit code option, FreeCAD through the wrapper, which ends with
  // code 1 after printing the traceback.
  expect(await run(app, "print(undefined_cup)")).toMatchObject({ ok: false, stderr: expect.stringContaining("NameError") });
  expect(await run(app, "print('nothing written')", "saucer.glb")).toMatchObject({ ok: false, stderr: expect.stringContaining("Nothing stands at") });
  // Has to come after the first run: cup.glb stands there from it, and an old file must not pass
  // for this script's work.
  expect(await run(app, "print('nothing written')", "cup.glb")).toMatchObject({ ok: false, stderr: expect.stringContaining("Nothing new was written") });
});

const rubyFile = 'File.write(ENV["STUDIO_OUTPUT"], "x")\nputs "größer \\"ok\\""';
// The SketchUp row joins only where ruby is found. In the AutoCAD row the faulty script still
// prints "drawn" after its error, so getting to the end isn't enough to count as done.
it.each([
  ["aftereffects", 'var file = new File($.getenv("STUDIO_OUTPUT"));\nfile.open("w");\nfile.close();\n"größer \\"ok\\""', 'größer "ok"', "undefinedCup.save()", "undefinedCup is not defined"],
  ["autocad", '(open STUDIO_OUTPUT "w")\n(princ "drawn")', "drawn", "(draw-a-cup)\n(princ \"drawn\")", "no function definition: DRAW-A-CUP"],
  ...(findProgram(["ruby"], []) ? [["sketchup", rubyFile, 'größer "ok"', "puts 'begun'\nundefined_cup.save", "undefined_cup"]] : []),
])("takes the word of %s itself for how a script has ended", async (app, script = "", printed, faulty = "", fault) => {
  expect(await run(app, script, "cup.dwg")).toMatchObject({ ok: true, stdout: expect.stringContaining(printed ?? ""), outputPath: join(folder, "cup.dwg") });
  const failed = await run(app, faulty);
  // Both streams are searched together: an error from a report comes back as stderr, while
  // AutoCAD's is part of what the program printed.
  expect([failed.ok, failed.stdout + failed.stderr]).toEqual([false, expect.stringContaining(fault ?? "")]);
});

it("directs OBS Studio over its socket, up to what that refuses", async () => {
  const studio = await startObsStudio(undefined, "tea-time");
  const direct = (requests: unknown, password = "tea-time") => apps.desktopBridgeRunScript({ app: "obs", scriptContent: JSON.stringify(requests), cwd: folder, obs: { address: studio.address, password } });
  const show = (sceneName: string) => ({ requestType: "SetCurrentProgramScene", requestData: { sceneName } });
  expect(await direct([show("Main Host Face Cam"), { requestType: "GetSceneList" }])).toMatchObject({ ok: true, stdout: expect.stringContaining('"currentProgramSceneName":"Main Host Face Cam"') });
  // The first of two requests is refused, so one is left over, and the scene stays as the earlier
  // call set it.
  expect(await direct([show("Nowhere"), show("Break")])).toMatchObject({ ok: false, stderr: expect.stringMatching(/refused SetCurrentProgramScene: No source was found.* The 1 after it were not made/) });
  expect(studio.scene).toBe("Main Host Face Cam");
  expect(await direct([show("Break")], "guessed")).toMatchObject({ ok: false, stderr: expect.stringContaining("doesn't take the password") });
  expect(await direct("Show the break")).toMatchObject({ ok: false, stderr: expect.stringContaining("is a list of its requests") });
  await studio.close();
  expect(await direct([show("Break")])).toMatchObject({ ok: false, stderr: expect.stringContaining("doesn't answer") });
});

it("finds the owner's own folder under its short name", async () => {
  vi.stubEnv("HOME", folder);
  const script = 'import os\nopen(os.environ["STUDIO_OUTPUT"], "w").close()';
  // A path from home, a bare name without cwd, and a bare name with cwd "~" all have to end in the
  // stubbed home.
  for (const [outputPath, cwd] of [["~/cup.glb"], ["plate.glb"], ["bowl.glb", "~"]]) {
    expect(await apps.desktopBridgeRunScript({ app: "blender", scriptContent: script, outputPath, cwd })).toMatchObject({ ok: true, outputPath: expect.stringMatching(new RegExp(`^${folder}/\\w+\\.glb$`)) });
  }
});

it("ends a script with the task", async () => {
  const running = run("blender", "import time\nprint('begun', flush=True)\ntime.sleep(60)");
  await vi.waitFor(async () => {
    await apps.desktopBridgeStopScript({ runId: "run" });
    // Null after 300 ms means that the script still runs; the mismatch makes waitFor stop it
    // again, as a first stop may come before the program has started. The script sleeps for 60
    // seconds, so its own end can't satisfy this within 15.
    expect(await Promise.race([running, new Promise((resolve) => setTimeout(() => resolve(null), 300))])).toMatchObject({ ok: false });
  }, { timeout: 15_000 });
});
