/*
 * Answers each request of the host with a JPEG of the primary monitor, or else of the first one.
 */
import { Monitor } from "node-screenshots";
import { answerHost } from "../../speech/answer-host.ts";

answerHost(async (): Promise<Uint8Array> => {
  const monitors = Monitor.all();
  const monitor = monitors.find((one) => one.isPrimary()) ?? monitors[0];
  if (!monitor) throw new Error("This computer has no screen.");
  return (await monitor.captureImage()).toJpeg();
});
