/** Where models come from that the host or the page's own workers load. */
export const publicModelRepositories = "https://huggingface.co";

export const voiceRepository = "onnx-community/Kokoro-82M-v1.0-ONNX";
export const recogniserRepository = "onnx-community/whisper-tiny.en";
/** What has to be downloaded of it. */
export const recogniserBytes = 43.4e6;

/** In a second, of all speech that a model hears. */
export const sampleRate = 16_000;
