import { TriangleAlert } from "lucide-react";
import { useContext } from "react";
import { Button } from "../../kit/controls/Button.tsx";
import { ModelChoiceContext } from "../start/model-choice-context.ts";
import { explainReplyError } from "./explain-reply-error.ts";

export function ReplyError({ error }: { error: string | true }) {
  const chooseModel = useContext(ModelChoiceContext);
  const { sentence, detail, isAboutModel } = explainReplyError(error);
  return (
    <div
      role="alert"
      data-tone="failed"
      className="flex w-fit max-w-full items-start gap-2.5 rounded-control border border-tone/25 bg-tone/8 py-2 pr-2 pl-3"
    >
      <TriangleAlert aria-hidden className="mt-0.5 text-tone" />
      <div className="min-w-0 flex-1 py-px wrap-anywhere">
        <p>{sentence}</p>
        {detail && <p className="text-soft">{detail}</p>}
      </div>
      {isAboutModel && (
        <Button size="small" onClick={chooseModel}>
          Choose model
        </Button>
      )}
    </div>
  );
}
