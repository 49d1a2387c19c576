import type { ProgressInfo } from "@huggingface/transformers";
import { reasonOf } from "#common/text/reason-of.ts";
import type { PageWorkerMessage, PageWorkerRequest } from "./page-worker.ts";

/** The other end of a `PageWorker`, in the worker itself. The model loads with the first request; after a failure, the next one tries again. */
export function answerPage<Model, Request, Answer>(load: () => Promise<Model>, work: (model: Model, request: Request) => Promise<Answer>): void {
  let loading: Promise<Model> | undefined;

  self.addEventListener("message", async ({ data: { requestId, request } }: MessageEvent<PageWorkerRequest<Request>>) => {
    try {
      loading ??= load();
      loading.catch(() => (loading = undefined));
      tell({ type: "result", requestId, answer: await work(await loading, request) });
    } catch (error) {
      tell({ type: "error", requestId, message: reasonOf(error) });
    }
  });

  function tell(message: PageWorkerMessage<Answer>): void {
    const transfer = message.type === "result" && message.answer instanceof ArrayBuffer ? [message.answer] : [];
    self.postMessage(message, { transfer });
  }
}

/** For the library that loads a model: how far its large files are. */
export function tellProgress(info: ProgressInfo): void {
  if (info.status !== "progress" || !info.file.endsWith(".onnx")) return;
  self.postMessage({ type: "status", file: info.file, loadedBytes: info.loaded, progress: info.progress } satisfies PageWorkerMessage<never>);
}
