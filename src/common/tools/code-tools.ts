/*
 * Describes as plain data the tools that find, read, write and run what is in the open project;
 * the work itself isn't done here. Tools that touch a file say by "files" whether they read, write
 * or edit it. "needs" is a list of groups, and a group lists alternatives: run_local_script takes
 * a command, a file path or a target. What may rightly be empty stands in "needsEvenEmpty"
 * instead: an empty "replaceBlock" deletes the piece that was found, and an empty "content" leaves
 * an empty file, but an empty "searchBlock" would name no place at all.
 */
import type { ToolGroup } from "./tool-facts.ts";

/**
 * Other words for the path of a file, shared as one array by the five entries that list { filePath
 * } among their other names; the shorthand makes the constant's name the parameter's name.
 * Spellings stand one by one, "fileName" beside "filename", because the list itself folds neither
 * case nor underscores. A new word must not already stand for another parameter of those five:
 * "text", for instance, is the "content" of write_code_file. list_project_files keeps a list of
 * its own, since "path" and "target" there mean the words to look for.
 */
const filePath = ["path", "file", "targetPath", "target", "file_path", "filepath", "fileName", "filename", "relative_path", "relativePath"];

/** The files of the open project, and the programs that run in its folder. */
export const codeToolFacts = {
  list_project_files: {
    effect: "reads", reach: null, worksOn: "project", otherNames: { query: ["text", "pattern", "glob", "path", "directory", "dir", "folder", "target"] }, example: { query: "cart" },
    guide: "lists the project's files, or those that the words name",
  },
  read_project_file: {
    effect: "reads", reach: null, worksOn: "file", files: "reads", isNamedByToolOnly: true, otherNames: { filePath }, example: { filePath: "README.md" },
    guide: "reads a whole file of the project, or one that you have downloaded",
  },
  read_code_range: {
    effect: "reads", reach: null, worksOn: "project", files: "reads",
    otherNames: { filePath, startLine: ["start_line", "start", "from", "offset"], endLine: ["end_line", "end", "to"] },
    example: { filePath: "src/cart.ts", startLine: 1, endLine: 80 },
    guide: "reads lines of a file of the project",
  },
  write_code_file: {
    effect: "changes", reach: "code", worksOn: "project", files: "writes", needs: [["filePath"]], needsEvenEmpty: [["content"]],
    otherNames: { filePath, content: ["text", "code", "contents", "file_text"] },
    example: { filePath: "src/cart.ts", content: "…" },
    guide: "writes a whole file of the project",
  },
  apply_surgical_edit: {
    effect: "changes", reach: "code", worksOn: "project", files: "edits", needs: [["filePath"], ["searchBlock"]], needsEvenEmpty: [["replaceBlock"]],
    otherNames: {
      filePath,
      searchBlock: ["search", "old_string", "old_str", "oldString", "oldText", "old_text", "old", "find"],
      replaceBlock: ["replace", "new_string", "new_str", "newString", "newText", "new_text", "new", "replacement"],
      replaceAll: ["replace_all"],
    },
    example: { filePath: "src/cart.ts", searchBlock: "total = 1;", replaceBlock: "total = 0;" },
    guide: 'replaces one piece of a file, which must stand there exactly so, and once; with "replaceAll":true, each',
  },
  audit_git_diff_for_stubs: {
    effect: "reads", reach: null, worksOn: "project", example: {},
    guide: "shows what has changed since the last commit, and what of it looks unfinished",
  },
  run_local_script: {
    effect: "changes", reach: "computer", worksOn: "project", isLong: true, needs: [["command", "filePath", "target"]], otherNames: { command: ["script", "cmd", "commandLine", "command_line"] },
    example: { command: "npm test" },
    guide: "runs a command in the project's folder",
  },
  run_command: { isNamedByToolOnly: true, sameAs: "run_local_script" },
  manage_qa_dev_server: {
    effect: "changes", reach: "computer", worksOn: "project", isLong: true, otherNames: { devServerAction: ["command", "operation", "action"] },
    example: { devServerAction: "start" },
    guide: 'starts the project\'s web server, or serves its plain pages, and gives the address ("portHint":3000, if it prints none); "stop" ends it, "status" tells of it',
  },
  search_codebase: {
    effect: "reads", reach: null, worksOn: "project", needs: [["query"]], otherNames: { query: ["text", "pattern", "search", "regex", "keyword", "target"] },
    example: { query: "priceOf(" },
    guide: "finds the lines of the project with a text, or a pattern such as price|total",
  },
  run_vyra_coder_milestone: {
    effect: "changes", reach: "code", files: "edits", isLong: true, isToldOnDemand: true,
    needs: [["filePath"], ["milestoneTitle", "title", "task", "content", "text"]],
    otherNames: { filePath, milestoneTitle: ["title", "task", "goal", "content", "text"] },
    example: { filePath: "src/cart.ts", milestoneTitle: "Round the total up" },
    guide: "lets the model on the owner's own computer change one file, and checks the result with the compiler",
  },
} as const satisfies ToolGroup;
