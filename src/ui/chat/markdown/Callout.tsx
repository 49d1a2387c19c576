/*
 * Draws a boxed note whose icon and colour follow from its variant. The tone is set on the box,
 * and its border, ground and heading take their colour from there.
 */
import { Info, Lightbulb, Star, TriangleAlert, type LucideIcon } from "lucide-react";
import type { ReactNode } from "react";
import type { Tone } from "../../kit/tone.ts";
import type { CalloutVariant } from "./markdown-blocks.ts";

/**
 * The type asks for an entry for each variant. IMPORTANT has no tone: `data-tone` is then left
 * out, and the box sets `--tone` to the accent colour itself.
 */
const looks: Record<CalloutVariant, { icon: LucideIcon; tone?: Tone }> = {
  NOTE: { icon: Info, tone: "neutral" },
  TIP: { icon: Lightbulb, tone: "done" },
  IMPORTANT: { icon: Star },
  WARNING: { icon: TriangleAlert, tone: "waiting" },
  CAUTION: { icon: TriangleAlert, tone: "failed" },
};

export function Callout({ variant, children }: { variant: CalloutVariant; children: ReactNode }) {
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
      <div className="mt-1">{children}</div>
    </aside>
  );
}
