/*
 * Tells what steps on files, commands, git, tunnels and desktop programs overwrite, publish or
 * run. File steps compare old text with new, and commands go to `findTakenByCommand`, which
 * opening a pull request also uses by posing as a `git push`. The bridge finders name the program
 * or address that is reached. Where a file can't be opened or a program can't be settled on, the
 * finder returns an empty list instead of failing.
 */
import { filesLoadedBy } from "#common/guards/programs/files-run.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import type { bridgeToolFacts } from "#common/tools/bridge-tools.ts";
import type { codeToolFacts } from "#common/tools/code-tools.ts";
import type { directorToolFacts } from "#common/tools/director-tools.ts";
import type { gitToolFacts } from "#common/tools/git-tools.ts";
import type { machineToolFacts } from "#common/tools/machine-tools.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { inShort } from "../../browser/actions/commands/files-in-short.ts";
import { tellMeant } from "../../browser/actions/commands/lost-outside.ts";
import { placesNamedBy } from "../../browser/actions/commands/places-in-texts.ts";
import { ProjectFiles } from "../../browser/actions/commands/project-files.ts";
import { findUnkept } from "../../browser/actions/commands/removed-files.ts";
import { findTakenByCommand } from "../../browser/actions/commands/taken-by-command.ts";
import { isOwnServer } from "../../director/test-server.ts";
import { tunnelTarget } from "../../ide-bridge/bridge-methods.ts";
import { programForTask } from "../../ide-bridge/bridge-programs.ts";
import { programMeant } from "../bridge-tools.ts";
import { fileChanges } from "../file-changes.ts";
import { openFile } from "../project-file.ts";
import { tellServedFiles } from "../served-files.ts";
import { pathInProject } from "../working-folder.ts";
import { saysAll, type Finder, type FindersOf } from "./finder.ts";
import { linesGone } from "./lines-gone.ts";

/**
 * A README is only background, so it gets far less room than `longestChange` gives to lines that
 * are changed or run.
 */
const aboutFolder = { head: 600, tail: 200 };
const longestChange = { head: 6000, tail: 2000 };
/**
 * Decides whether an input file is read as something that runs: "cup.py" is, "cup.png" isn't.
 */
const isProgram = /\.(?:js|jsx|lua|py|sh)$/i;

/**
 * The type demands an entry for every tool of the group that somebody judges, so a new tool
 * without a finder doesn't compile.
 */
export const ofCode: FindersOf<typeof codeToolFacts> = {
  async write_code_file({ action, task }) {
    // A new file is no problem here: writing one is allowed, and it has no old lines to lose.
    const file = await openFile(action, { getShellBridge, task }, { mayBeNew: true });
    if ("problem" in file) return [];
    // Cuts off the file's name: "src/pay.js" gives "src/", and "notes.txt" gives an empty folder.
    const folder = file.path.replace(/[^/]*$/, "");
    // No README is looked for when the file lies at the top of the project or is a readme itself.
    const about = folder && !/readme/i.test(file.path) ? ["README.md", "README", "README.txt"].map((name) => `${folder}${name}`) : [];
    // Of the READMEs that can be read, the first one returned is enough.
    const [said] = about.length > 0 && task.project ? await (await ProjectFiles.of(task.project.path)).read(about) : [];
    return [...linesGone(`the file ${file.path}`, file.shownText, actionText(action, "content")), ...(said ? [`${said.path} says of that folder:\n${middleCut(said.text, aboutFolder)}`] : [])];
  },
  /** To take "// " away brings to life what stands behind it. */
  async apply_surgical_edit({ action, task }) {
    const change = await fileChanges.apply_surgical_edit(action, { getShellBridge, task });
    if ("problem" in change) return [];
    // Lines that stand in `replaceBlock` are already visible in the step. Taking "// " away from
    // "// pay(500)" leaves "pay(500)", which an empty block doesn't show, so it is told; replacing
    // the whole line with "pay(5)" tells nothing. Blank lines drop out, since every text includes
    // the empty one.
    const unsaid = change.own.split("\n").filter((line) => !actionText(action, "replaceBlock").includes(line.trim()));
    return unsaid.length > 0 ? [`other lines in ${change.file.path}. Then they read:\n${middleCut(unsaid.join("\n"), longestChange)}`] : [];
  },
  run_local_script: findTakenByCommand,
  run_command: findTakenByCommand,
  /** The scripts that it starts are shown. */
  manage_qa_dev_server: saysAll,
  run_vyra_coder_milestone: saysAll,
};

export const ofGit: FindersOf<typeof gitToolFacts> = {
  /** `aimAtChange` tells what it takes back. */
  git_rollback_checkpoint: saysAll,
  git_clone_repo: saysAll,
  git_create_branch: saysAll,
  /** The branch goes to the server with all that lies in it. */
  git_open_pull_request: ({ task }) => findTakenByCommand({ task, action: { tool: "run_local_script", command: "git push" } }),
};

const toProgram: Finder = async ({ agent, action }) => {
  // The answer is a string when no single program could be settled on.
  const program = programMeant(action, agent);
  return typeof program === "string" ? [] : [`${program.name} is the one that gets it`];
};

export const ofBridge: FindersOf<typeof bridgeToolFacts> = {
  direct_zerudoravoz: toProgram,
  coding_agent_direct_task: toProgram,
  ask_zerudoravoz: toProgram,
  /** What it opens to everybody may be another program than he means. */
  async start_app_tunnel({ agent, action, task }) {
    // The address is worked out once, so that the checks and the sentence speak of the same one.
    const address = tunnelTarget(agent, actionText(action, "url"), task.project);
    // A server that hands out a folder is told by its files, and this goes first: what becomes
    // readable matters more than whose program it is.
    const files = await tellServedFiles(address);
    if (files) return [`only this computer reaches ${address}, which shows ${files}`];
    // Without a project there is nothing to compare with, so the address counts as another
    // program's.
    const isOwn = task.project ? await isOwnServer(task.project.path, address) : false;
    return [`only this computer reaches ${address}, where ${isOwn ? "the app of his project answers" : "another program than his project's app may answer"}`];
  },
};

export const ofDirector: FindersOf<typeof directorToolFacts> = {
  send_bug_report: async ({ agent }) => [`${programForTask(agent).name} is the one that gets it`],
  generate_qa_test_plan: saysAll,
};

export const ofMachine: FindersOf<typeof machineToolFacts> = {
  use_webcam: saysAll,
  /** A program that draws writes over what has the same name. */
  async run_desktop_app_bridge({ action, task }) {
    // Either may be empty, and then no file of the project is looked up as overwritten.
    const [path, folder] = [actionText(action, "outputPath").trim(), task.project?.path ?? ""];
    // Brings the path into the form of the file list: with the project in /tea, "/tea/photos.zip"
    // becomes "photos.zip".
    const name = pathInProject(folder, path);
    const files = path && folder ? await ProjectFiles.of(folder) : null;
    // Only a file that exists already can be lost; a fresh output path tells nothing. `findUnkept`
    // is asked just about that one file.
    const goes = files?.has(name) ? [`the project's file ${name}, in place of which it writes its own`, ...(await findUnkept([name], folder))] : [];
    // "runpy.run_path('cup.py')"
    const script = actionText(action, "scriptContent", "script", "content");
    const input = pathInProject(folder, actionText(action, "inputFilePath").trim());
    // What the script loads is read along with it, because its own text doesn't show what those
    // files do. The list made for the output path is used again if there is one. Without a script
    // or a project, nothing is read.
    const loading = folder && script ? await (files ?? (await ProjectFiles.of(folder))).read([...filesLoadedBy(script, "inline.py"), ...(isProgram.test(input) ? [input] : [])]) : [];
    // The order is fixed: first what is overwritten, then the places that the step names, and last
    // the text of the files that it runs, which may be long.
    return [...goes, ...(await tellMeant(placesNamedBy(action, null), folder)), ...loading.map(({ path: file, text }) => `what ${file} says, which it runs:\n${inShort(text, longestChange)}`)];
  },
};
