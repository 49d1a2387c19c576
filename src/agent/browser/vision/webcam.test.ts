// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { currentTask } from "../../task/take-task-facts.ts";
import { runOtherTool } from "../actions/run-other-tool.ts";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";

it("keeps the camera on only while that is wanted, and not for a step that was stopped while its owner was asked", async () => {
  let isOn = false;
  // Stopping the track flips isOn, which the stream's active getter reports. The webcam code
  // decides by active whether to reuse a stream or open another.
  const track: { stop: () => void; onended?: () => void } = { stop: () => void (isOn = false) };
  const open = vi.fn(async () => {
    isOn = true;
    const stream = new MediaStream();
    Object.defineProperty(stream, "active", { get: () => isOn });
    return Object.assign(stream, { getTracks: () => [track] });
  });
  vi.stubGlobal("navigator", { mediaDevices: { getUserMedia: open } });
  vi.spyOn(HTMLCanvasElement.prototype, "toDataURL").mockReturnValue("data:image/jpeg;base64,AA");
  vi.spyOn(HTMLVideoElement.prototype, "play").mockResolvedValue();
  const agent = createDockedBrowserAgent();
  // Gives [ok, camera on, picture waiting]. Taking the picture empties the field, so the next step
  // can't pass with this one's picture.
  const after = async (mode: string, signal?: AbortSignal) => {
    const { ok } = await agent.captureOrToggleWebcam(mode, signal);
    expect(agent.getState().webcamActive).toBe(isOn);
    return [ok, isOn, agent.takePendingPicture() !== null];
  };

  // The camera was closed before, so a snapshot closes it again after the still.
  expect(await after("snapshot")).toEqual([true, false, true]);
  // The signal is looked at only once getUserMedia has answered: the camera does open, and the
  // error path then stops it.
  expect(await after("live", AbortSignal.abort())).toEqual([false, false, false]);
  expect(await after("live")).toEqual([true, true, true]);
  // After "live", webcamActive is true, so a snapshot reuses the stream and leaves it on.
  expect(await after("snapshot")).toEqual([true, true, true]);
  expect(await after("stop_stream")).toEqual([true, false, false]);
  await after("live");
  // The webcam code has set this handler on the track; calling it acts out an unplugged camera.
  track.onended?.();
  expect(agent.getState().webcamActive).toBe(false);
  open.mockRejectedValueOnce(new Error("Permission denied"));
  expect(await agent.captureOrToggleWebcam()).toEqual({ ok: false, message: "Webcam access failed: Permission denied" });
});

it("takes a model's \"photo\" for one picture", async () => {
  const agent = createDockedBrowserAgent();
  // The spy replaces the method, so only the mode that runOtherTool passes on is tested, and no
  // camera is needed.
  const take = vi.spyOn(agent, "captureOrToggleWebcam").mockResolvedValue({ ok: true, message: "" });
  for (const mode of ["photo", "none", "live", "stop live"]) {
    await runOtherTool({ agent, action: { tool: "use_webcam", mode }, signal: new AbortController().signal, task: currentTask(), isApproved: true });
  }
  expect(take.mock.calls.map(([mode]) => mode)).toEqual(["snapshot", "snapshot", "live", "stop_stream"]);
});
