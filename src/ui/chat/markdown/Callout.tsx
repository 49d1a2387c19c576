import { Info, Lightbulb, Star, TriangleAlert, type LucideIcon } from "lucide-react";
import type { Tone } from "../../kit/tone.ts";
import type { CalloutVariant } from "./markdown-blocks.ts";
import { renderInlineMarkdown } from "./render-inline-markdown.tsx";

const looks: Record<CalloutVariant, { icon: LucideIcon; tone?: Tone }> = {
  NOTE: { icon: Info, tone: "neutral" },
  TIP: { icon: Lightbulb, tone: "done" },
  IMPORTANT: { icon: Star },
  WARNING: { icon: TriangleAlert, tone: "waiting" },
  CAUTION: { icon: TriangleAlert, tone: "failed" },
};

export function Callout({ variant, lines }: { variant: CalloutVariant; lines: readonly string[] }) {
  const { icon: Icon, tone } = looks[variant];
  return (
    <aside
      data-tone={tone}
      className={`max-w-[82ch] rounded-r-control border-l-[3px] border-tone bg-tone/6 px-3 py-2 ${tone ? "" : "[--tone:var(--color-accent)]"}`}
    >
      <p className="flex items-center gap-1.5 text-label font-semibold tracking-wider text-tone">
        <Icon aria-hidden className="size-3.5" />
        {variant}
      </p>
      {lines.map((line, index) => (
        <p key={index} dir="auto" className="mt-1 min-h-lh wrap-anywhere">
          {renderInlineMarkdown(line)}
        </p>
      ))}
    </aside>
  );
}
