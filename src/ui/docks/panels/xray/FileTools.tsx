/*
 * Lets the owner name a file and pick a tool that looks at how it is built. The path, the tools,
 * the output and the server's state come from the shared view state, and the handlers act through
 * that module's functions. Only the search text is kept here, so it is lost on unmount while the
 * rest can outlive this component. Known tools get plain names from a table, and others keep their
 * own.
 */
import { Search } from "lucide-react";
import { useEffect, useState } from "react";
import { Button } from "../../../kit/controls/Button.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { Form } from "../../../kit/fields/Form.tsx";
import { TextInput } from "../../../kit/fields/TextInput.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { StatusLine } from "../../../kit/layout/StatusLine.tsx";
import { ReportSection } from "./ReportSection.tsx";
import { callTool, searchTools, typeTarget, xrayView } from "./xray-view.ts";

/** The tools by the files they are for. One without a name here shows as its server describes it. */
const kinds: Readonly<Record<string, { kind: string; endings: string }>> = {
  binary_overview: { kind: "Program or library", endings: ".exe, .dll, .so" },
  inspect_app_archive: { kind: "App package", endings: ".asar" },
  inspect_sqlite_database: { kind: "Database", endings: ".db, .sqlite" },
  inspect_wasm_artifact: { kind: "Web module", endings: ".wasm" },
  inspect_zip_package: { kind: "Zip file, phone app or document", endings: ".zip, .apk, .docx" },
};

/** How a file is built: a database, a package, a program. Never what stands in it. */
export function FileTools() {
  // The path is the same one that the program report edits, so text typed in one shows in the
  // other.
  const { targetPath, tools, output, isSearching, runningTool, serverStatus } = useServiceState(xrayView);
  // Typing alone searches nothing; the text is used when the form is submitted.
  const [query, setQuery] = useState("");
  // Fetches the tools on the first visit, with an empty search. When the component mounts again
  // and the shared state still has some, they are kept and no search is made.
  useEffect(() => {
    if (xrayView.getState().tools.length === 0) void searchTools("");
  }, []);
  // The sentence about unfit files waits for a server status and for the search to end, so it
  // doesn't flash up before there is an answer. The output is headed by its own path, not by what
  // the field says now.
  return (
    <>
      <Field label="File" hint="Its full path. You learn how it is built, never what stands in it.">
        <TextInput value={targetPath} onChange={typeTarget} placeholder="/home/ana/notes.db" />
      </Field>
      <ReportSection title="What kind of file is it?">
        <Form onSubmit={() => void searchTools(query)} className="flex gap-2">
          <TextInput aria-label="Search the tools" placeholder="Database, zip…" icon={Search} value={query} onChange={setQuery} className="flex-1" />
          <Button type="submit" isBusy={isSearching} takesNext>Search</Button>
        </Form>
        <ul className="flex flex-col">
          {tools.map((tool) => {
            // "inspect_zip_package" becomes "Zip file, phone app or document" with its endings. A
            // tool that isn't in the table shows its own name and description in the same two
            // places.
            const { kind, endings } = kinds[tool.name] ?? { kind: tool.name, endings: tool.description };
            // The tool's name is both the key and what marks its button as busy, so names have to
            // differ within the list.
            return (
              <li key={tool.name} className="flex items-center gap-2 border-b border-line py-1.5 last:border-0">
                <p title={tool.description} className="min-w-0 flex-1">
                  {kind} <span className="text-soft">{endings}</span>
                </p>
                <Button size="small" isBusy={runningTool === tool.name} aria-label={`Look inside: ${kind}`} onClick={() => void callTool(tool)}>Look inside</Button>
              </li>
            );
          })}
        </ul>
        {serverStatus && tools.length === 0 && !isSearching && <p className="text-soft">It can't look into such files.</p>}
        {serverStatus && (
          <StatusLine tone={serverStatus.connected ? "done" : "neutral"}>
            {serverStatus.connected ? `The server of these tools runs (process ${serverStatus.pid}).` : "The server of these tools starts when it is needed."}
          </StatusLine>
        )}
      </ReportSection>
      {output && (
        <ReportSection title="What it found" hint={output.path}>
          <pre className="rounded-control border border-line bg-window p-2 font-mono text-code wrap-anywhere whitespace-pre-wrap">{output.text}</pre>
        </ReportSection>
      )}
    </>
  );
}
