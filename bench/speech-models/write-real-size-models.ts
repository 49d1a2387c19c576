/*
 * Makes a folder of speech models that take real effort to run, though they have learnt nothing.
 * It copies the small models and then replaces two files in the copy, the voice and the encoder of
 * the recogniser, with graphs built node by node. Both graphs keep named inputs and outputs of
 * fixed meaning, and their heavy layers lead into the output, so a runtime cannot leave them out
 * as unused.
 */
import { cpSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { smallModelsFolder } from "../../tests/world/speech/model-repository.ts";
import { OnnxGraph } from "./onnx-graph.ts";

/** Writes the models of the test world again, with random weights and about as much to compute as the real ones have. */
export function writeRealSizeModels(folder: string): void {
  // The copy comes first: it brings the folders and all the other files, and made later it would
  // overwrite the two heavy models.
  cpSync(smallModelsFolder, folder, { recursive: true });
  writeFileSync(join(folder, "onnx-community/Kokoro-82M-v1.0-ONNX/onnx/model.onnx"), voiceModel());
  writeFileSync(join(folder, "onnx-community/whisper-tiny.en/onnx/encoder_model_quantized.onnx"), recogniserModel());
}

/** A transformer over the sounds of the text, then convolutions at 80, 800 and 4,800 steps a second. */
function voiceModel(): Buffer {
  const graph = new OnnxGraph();
  const normalize = (input: string, channels: number) => {
    // Without a value `ConstantOfShape` fills with zeros, so `ones` holds zeros. Their cosine is
    // the scale of 1, and they themselves serve as the bias of 0.
    const ones = graph.add("ConstantOfShape", [graph.integers(channels)]);
    return graph.add("InstanceNormalization", [input, graph.add("Cos", [ones]), ones]);
  };
  const bend = (input: string) => graph.add("Add", [input, graph.add("Sin", [input])]);
  const convolve = (input: string, from: number, to: number, kernel: number, dilation = 1) => {
    // Keeps the length as it is: a kernel of 11 with dilation 5 reaches over 50 steps more than
    // one, and gets 25 at each side. The kernel has to be odd, or the padding could become a
    // fraction.
    const pad = (dilation * (kernel - 1)) / 2;
    const weights = graph.weights([to, from, kernel], from * kernel);
    return graph.add("Conv", [input, weights], { kernel_shape: [kernel], pads: [pad, pad], dilations: [dilation] });
  };
  const stretch = (input: string, from: number, to: number, times: number) => {
    const weights = graph.weights([from, to, 2 * times], from);
    // Gives exactly `times` steps for each one: with 10, a kernel of 20 and 5 cut off at each side
    // turn n steps into (n - 1) * 10 + 20 - 10 = 10n. `times` has to be even.
    return graph.add("ConvTranspose", [input, weights], { kernel_shape: [2 * times], strides: [times], pads: [times / 2, times / 2] });
  };
  // Three rounds with growing dilation, each adding its result to what came in, so the shape must
  // stay the same throughout.
  const block = (input: string, channels: number, kernel: number) => [1, 3, 5].reduce((sound, dilation) => {
    const first = convolve(bend(normalize(sound, channels)), channels, channels, kernel, dilation);
    return graph.add("Add", [sound, convolve(bend(normalize(first, channels)), channels, channels, kernel)]);
  }, input);
  const blocks = (input: string, channels: number, kernels: readonly number[]) =>
    kernels.map((kernel) => block(input, channels, kernel)).reduce((one, other) => graph.add("Add", [one, other]));

  let text = graph.add("Gather", [graph.weights([178, 768], 1), "input_ids"]);
  // As in the real one, all layers have the same weights.
  const layer = [3072, 2048].map((width) => [graph.weights([768, width], 768), graph.weights([width, 768], width)]);
  // `flat` opens one level only, which leaves 24 pairs of weights, one that widens and one that
  // narrows. They name just four tensors, so the file stays small while the work is done twelve
  // times.
  for (const weights of Array.from({ length: 12 }, () => layer).flat()) {
    const widened = weights.reduce((input, each) => graph.add("MatMul", [input, each]), text);
    text = graph.add("Tanh", [graph.add("Add", [text, widened])]);
  }
  text = graph.add("MatMul", [text, graph.weights([768, 512], 768)]);
  const narrow = graph.add("Unsqueeze", [graph.add("Transpose", [text], { perm: [0, 2, 1] }), graph.integers(3)]);
  // Each sound of the text lasts 60 ms.
  let sound = graph.add("Reshape", [graph.add("Expand", [narrow, graph.integers(1, 1, 1, 5)]), graph.integers(1, 512, -1)]);
  sound = convolve(sound, 512, 1024, 3);
  for (let count = 0; count < 9; count++) sound = bend(normalize(convolve(sound, 1024, 1024, 3), 1024));
  // Each sound of the text has 5 steps by now. They become 50 here, 300 with the next stretching,
  // and 1,500 samples in the end.
  sound = stretch(convolve(sound, 1024, 512, 3), 512, 256, 10);
  sound = stretch(blocks(block(sound, 256, 7), 256, [3, 7, 11]), 256, 128, 6);
  sound = graph.add("Tanh", [convolve(blocks(block(sound, 128, 11), 128, [3, 7, 11]), 128, 5, 7)]);
  // The five channels of a step become five samples in a row, which makes 24,000 samples of 4,800
  // steps. Without the transposing, each channel would follow the other as a whole.
  const samples = graph.add("Reshape", [graph.add("Transpose", [sound], { perm: [0, 2, 1] }), graph.integers(1, -1)]);
  // Lets `style` and `speed` flow into the output, at a thousandth of their size and without
  // changing its length.
  const manner = graph.add("Mul", [graph.add("ReduceMean", ["style"], { keepdims: 0 }), "speed"]);
  graph.add("Add", [samples, graph.add("Mul", [manner, graph.number(0.001)])], {}, "waveform");
  return graph.toFile([["input_ids", "int64", [1, "sounds"]], ["style", "float", [1, 256]], ["speed", "float", [1]]], [["waveform", "float", [1, "samples"]]]);
}

/** The encoder, which does most of the work; what the small one puts out stays as it is. */
function recogniserModel(): Buffer {
  const [layers, heads, width, steps] = [4, 6, 384, 1500];
  const graph = new OnnxGraph();
  const multiply = (input: string, from: number, to: number) => graph.add("MatMul", [input, graph.weights([from, to], from)]);
  const turned = graph.add("Transpose", ["input_features"], { perm: [0, 2, 1] });
  // Two neighbouring frames of 80 values become one step of 160, which halves 3,000 frames to
  // 1,500 steps.
  let heard = multiply(graph.add("Reshape", [turned, graph.integers(1, steps, 160)]), 160, width);
  for (let layer = 0; layer < layers; layer++) {
    // Each call has weights of its own and reads `heard` as it is at that moment, so all three
    // calls must come before the next assignment. The width is shared out evenly, 384 over 6 heads
    // making 64 each.
    const split = (perm: readonly number[]) =>
      graph.add("Transpose", [graph.add("Reshape", [multiply(heard, width, width), graph.integers(1, steps, heads, width / heads)])], { perm });
    // The second one is turned the other way, so the product is 1,500 by 1,500 for each head:
    // every step looks at every other, which is where much of the work lies.
    const attention = graph.add("Softmax", [graph.add("MatMul", [split([0, 2, 1, 3]), split([0, 2, 3, 1])])], { axis: 3 });
    const seen = graph.add("Transpose", [graph.add("MatMul", [attention, split([0, 2, 1, 3])])], { perm: [0, 2, 1, 3] });
    heard = graph.add("Add", [heard, multiply(graph.add("Reshape", [seen, graph.integers(1, steps, width)]), width, width)]);
    heard = graph.add("Tanh", [graph.add("Add", [heard, multiply(multiply(heard, width, 4 * width), 4 * width, width)])]);
  }
  // The loudest value of each frame, two frames to a step. Put beside itself it fills the four
  // columns of the output.
  const loudest = graph.add("Reshape", [graph.add("ReduceMax", ["input_features"], { axes: [1] }), graph.integers(1, steps, 2)]);
  // Small enough to leave the loudest values practically as they are, yet it ties all the layers
  // above to the output.
  const traces = graph.add("Mul", [multiply(heard, width, 4), graph.number(1e-9)]);
  graph.add("Add", [graph.add("Concat", [loudest, loudest], { axis: 2 }), traces], {}, "last_hidden_state");
  return graph.toFile([["input_features", "float", [1, 80, 2 * steps]]], [["last_hidden_state", "float", [1, steps, 4]]]);
}
