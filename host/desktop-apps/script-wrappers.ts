import type { ScriptPlaces } from "./scripted-apps.ts";

/** The last line of a report: until it stands there, the program is still writing. */
const endOfReport = "#end";

/** What a program with a window tells of a script. "begun" until it has ended; null where there is nothing yet. */
export function readReport(text: string): { hasEnded: boolean; hasWorked: boolean; output: string } | null {
  const [state, ...lines] = text.replace(/\r\n?/g, "\n").split("\n");
  if (!state) return null;
  return { hasEnded: state !== "begun" && lines.at(-1) === endOfReport, hasWorked: state === "done", output: lines.slice(0, -1).join("\n") };
}

/** FreeCAD prints what went wrong, and ends as if all were well. */
export function pythonThatFails(script: string): string {
  return [
    "import os, sys, traceback", "_code = 0", "try:", `    exec(compile(${JSON.stringify(script)}, "script.py", "exec"), {"__name__": "__main__"})`,
    "except SystemExit as _end:", "    _code = _end.code if isinstance(_end.code, int) else int(_end.code is not None)",
    "except BaseException:", "    traceback.print_exc()", "    _code = 1", "sys.stdout.flush()", "sys.stderr.flush()", "os._exit(_code)", "",
  ].join("\n");
}

/** A program that is open already has none of the variables that it would be started with. */
export function extendScriptIn(script: string, { input, output }: Pick<ScriptPlaces, "input" | "output">): string {
  return [`$.setenv("STUDIO_INPUT", ${scriptText(input)});`, `$.setenv("STUDIO_OUTPUT", ${scriptText(output)});`, script].join("\n");
}

/** Its program stays open only where the owner had a project in it. */
export function extendScriptThatReports(script: string, places: ScriptPlaces): string {
  return `(function () {
  var report = new File(${scriptText(places.report)});
  report.encoding = "UTF-8";
  function tell(text) { report.open("w"); report.write(text); report.close(); }
  tell("begun");
  var isOwners = app.project && (app.project.file || app.project.numItems > 0);
  try {
    var value = eval(${scriptText(extendScriptIn(script, places))});
    tell("done\\n" + (value === undefined ? "" : value) + "\\n${endOfReport}");
  } catch (error) {
    tell("failed\\n" + error + (error.line ? " (line " + (error.line - 2) + ")" : "") + "\\n${endOfReport}");
  }
  if (isOwners) return;
  if (app.project) app.project.close(CloseOptions.DO_NOT_SAVE_CHANGES);
  app.quit();
})();
`;
}

/** SketchUp starts anew for each script, and would ask whether to save what that has made. */
export function rubyThatReports(script: string, { input, output, report }: ScriptPlaces): string {
  return [
    "# encoding: utf-8", "require 'stringio'", `ENV["STUDIO_INPUT"] = ${rubyText(input)}`, `ENV["STUDIO_OUTPUT"] = ${rubyText(output)}`,
    `studio_tell = lambda { |text| File.open(${rubyText(report)}, "w:UTF-8") { |file| file.write(text) } }`, 'studio_tell.call("begun")', "studio_printed = StringIO.new", "studio_before = $stdout", "$stdout = studio_printed",
    "begin", `  eval(${rubyText(script)}, TOPLEVEL_BINDING, "script.rb", 1)`, '  studio_state = "done"',
    "rescue SystemExit => error", '  studio_state = error.success? ? "done" : "failed"',
    "rescue Exception => error", '  studio_state = "failed"', '  studio_printed.puts(error.message, (error.backtrace || []).grep(/script\\.rb/))', "end",
    "$stdout = studio_before", `studio_tell.call([studio_state, studio_printed.string, "${endOfReport}"].join("\\n"))`,
    "Sketchup.active_model.close(true)", "Sketchup.quit", "",
  ].join("\n");
}

/** As JSON, but for what older languages take for the end of a line. */
function scriptText(text: string): string {
  return JSON.stringify(text).replaceAll("\u2028", "\\u2028").replaceAll("\u2029", "\\u2029");
}

function rubyText(text: string): string {
  return `'${text.replace(/['\\]/g, "\\$&")}'`;
}
