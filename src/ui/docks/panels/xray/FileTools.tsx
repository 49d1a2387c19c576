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

/** How a file is built: a database, a package, a program. Never what stands in it. */
export function FileTools() {
  const { targetPath, tools, output, runningTool, serverStatus } = useServiceState(xrayView);
  const [query, setQuery] = useState("");
  useEffect(() => {
    if (xrayView.getState().tools.length === 0) void searchTools("");
  }, []);
  return (
    <>
      <Field label="File" hint="Its full path. You learn how it is built, never what stands in it.">
        <TextInput value={targetPath} onChange={typeTarget} placeholder="/home/ana/notes.db" />
      </Field>
      {output && (
        <ReportSection title="What it found" hint={output.path}>
          <pre className="rounded-control border border-line bg-window p-2 font-mono text-code wrap-anywhere whitespace-pre-wrap">{output.text}</pre>
        </ReportSection>
      )}
      <ReportSection title="Tools">
        <Form onSubmit={() => void searchTools(query)} className="flex gap-2">
          <TextInput aria-label="Search the tools" placeholder="What kind of file?" icon={Search} value={query} onChange={setQuery} className="flex-1" />
          <Button type="submit" isBusy={runningTool === ""}>Search</Button>
        </Form>
        <ul className="flex flex-col">
          {tools.map((tool) => (
            <li key={tool.name} className="flex items-center gap-2 border-b border-line py-2 last:border-0">
              <div className="min-w-0 flex-1">
                <p className="truncate font-mono text-code">{tool.name}</p>
                <p className="text-soft">{tool.description}</p>
              </div>
              <Button size="small" isBusy={runningTool === tool.name} aria-label={`Run ${tool.name}`} onClick={() => void callTool(tool)}>Run</Button>
            </li>
          ))}
        </ul>
        {serverStatus && (
          <StatusLine tone={serverStatus.connected ? "done" : "neutral"}>
            {serverStatus.connected ? `The server of these tools runs (process ${serverStatus.pid}).` : "The server of these tools starts when it is needed."}
          </StatusLine>
        )}
      </ReportSection>
    </>
  );
}
