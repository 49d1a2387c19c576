import { memo, useDeferredValue, useLayoutEffect, useMemo, useRef } from "react";
import { quoteRiskyMermaidLabels } from "#plans/blueprint/mermaid-hygiene.ts";
import { MarkdownView } from "../../chat/markdown/MarkdownView.tsx";
import { MermaidBlock } from "../../chat/markdown/MermaidBlock.tsx";
import { openWebLink } from "../../chat/media/web-link-opener.ts";
import { planTokenDrawer, type OpenPlanFile } from "./InlinePlanMarkdown.tsx";
import { cutPlanIntoSections, stepInLine, type PlanSection } from "./plan-sections.ts";

interface PlanTextProps {
  markdown: string;
  /** Lets the owner tick steps; gets the step's place among those of `markdown`, counted from 0, and ends when it is saved. */
  onToggleStep?: (position: number) => Promise<unknown>;
  /** Makes the files that the plan names clickable. */
  onOpenFile?: OpenPlanFile;
}

/** What is on screen when a plan opens; the rest follows when that is drawn. */
const sectionsAtFirst = 3;
/** Until then, a section keeps about the room it will take. */
const guessedPxPerLetter = 0.3;

/** A plan as a document. However long it is, a change draws only its own section again. */
export function PlanText({ markdown, onToggleStep, onOpenFile }: PlanTextProps) {
  const sections = useMemo(() => cutPlanIntoSections(markdown), [markdown]);
  const toggleStep = useSteadyHandler(onToggleStep);
  const openFile = useSteadyHandler(onOpenFile);
  const drawToken = useMemo(() => planTokenDrawer(openFile), [openFile]);
  return (
    <div className="flex min-w-0 flex-col gap-5">
      {sections.map((section, index) => (
        <Section {...section} key={section.key} isAtStart={index < sectionsAtFirst} toggleStep={toggleStep} drawToken={drawToken} />
      ))}
    </div>
  );
}

/** The same function as long as there is any: a new one would draw the whole plan again. */
function useSteadyHandler<Value, Result>(handler?: (value: Value) => Result): ((value: Value) => Result | undefined) | undefined {
  const latest = useRef(handler);
  useLayoutEffect(() => {
    latest.current = handler;
  });
  const isThere = handler !== undefined;
  return useMemo(() => (isThere ? (value) => latest.current?.(value) : undefined), [isThere]);
}

interface SectionProps extends Omit<PlanSection, "key"> {
  isAtStart: boolean;
  toggleStep?: (position: number) => Promise<unknown> | undefined;
  drawToken: ReturnType<typeof planTokenDrawer>;
}

const Section = memo(function Section({ text, stepsBefore, isAtStart, toggleStep, drawToken }: SectionProps) {
  const isDrawn = useDeferredValue(true, isAtStart);
  const toggleTask = useMemo(() => {
    if (!toggleStep) return undefined;
    return async (line: number) => {
      const position = stepInLine({ text, stepsBefore }, line);
      if (position !== null) await toggleStep(position);
    };
  }, [text, stepsBefore, toggleStep]);
  if (!isDrawn) return <div style={{ height: text.length * guessedPxPerLetter }} />;
  return (
    <MarkdownView
      content={text}
      holdsPictures
      onOpenWebUrl={openWebLink}
      onToggleTask={toggleTask}
      drawToken={drawToken}
      drawDiagram={drawDiagram}
    />
  );
});

function drawDiagram(code: string) {
  return <MermaidBlock code={quoteRiskyMermaidLabels(code)} look="plan" />;
}
