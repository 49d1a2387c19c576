/*
 * Writes neural networks as bytes of the ONNX protobuf format, without a protobuf library. Adding
 * a node, a constant or a block of weights stores its finished bytes at once and hands back a
 * name, which later nodes take as their input. At the end all of it is wrapped, with the graph's
 * own inputs and outputs, into one model. Below that, two helpers write the two kinds of field
 * used here, both on top of `varint`.
 */
import { randomFillSync } from "node:crypto";

/** Builds a model file of the ONNX format; just what the stand-ins here need of it. */
export class OnnxGraph {
  readonly #nodes: Buffer[] = [];
  readonly #tensors: Buffer[] = [];
  #count = 0;

  /** Gives back the name of what it puts out. */
  add(type: string, inputs: readonly string[], attributes: Record<string, number | readonly number[]> = {}, output = this.#newName()): string {
    // Field 20 tells the kind of an attribute, 2 for one whole number and 7 for a list of them.
    // Fractions have no form here.
    const described = Object.entries(attributes).map(([name, value]) => part(5, join(
      part(1, name),
      typeof value === "number" ? join(whole(3, value), whole(20, 2)) : join(...value.map((item) => whole(8, item)), whole(20, 7)),
    )));
    // Nodes stay in the order of the calls, and ONNX needs that: a node may only use what an
    // earlier one put out.
    this.#nodes.push(join(...inputs.map((name) => part(1, name)), part(2, output), part(4, type), ...described));
    return output;
  }

  integers(...values: readonly number[]): string {
    return this.#tensor([values.length], types.int64, Buffer.from(BigInt64Array.from(values, BigInt).buffer));
  }

  number(value: number): string {
    return this.#tensor([], types.float, Buffer.from(Float32Array.of(value).buffer));
  }

  /** Random, and small enough that no layer makes its input louder. */
  weights(dims: readonly number[], inputs: number): string {
    const values = new Float32Array(dims.reduce((size, dim) => size * dim, 1));
    const random = randomFillSync(new Int8Array(Math.min(values.length, 65_537)));
    values.set(Float32Array.from(random, (value) => value / (128 * Math.sqrt(inputs))));
    // Only the first 65,537 values are random. The filled part is copied behind itself and doubles
    // each time, and `copyWithin` cuts the last copy off at the end of the array.
    for (let filled = random.length; filled < values.length; filled *= 2) values.copyWithin(filled, 0, filled);
    return this.#tensor(dims, types.float, Buffer.from(values.buffer));
  }

  toFile(inputs: readonly Value[], outputs: readonly Value[]): Buffer {
    const graph = join(
      ...this.#nodes.map((node) => part(1, node)), part(2, "graph"), ...this.#tensors.map((tensor) => part(5, tensor)),
      ...inputs.map((input) => part(11, describe(input))), ...outputs.map((output) => part(12, describe(output))),
    );
    // Operator set 17 decides how nodes must be written: `ReduceMax` and `ReduceMean` still take
    // their axes as an attribute there, and from 18 on as an input.
    return join(whole(1, 8), part(7, graph), part(8, join(part(1, ""), whole(2, 17))));
  }

  #tensor(dims: readonly number[], type: number, content: Buffer): string {
    const name = this.#newName();
    this.#tensors.push(join(...dims.map((dim) => whole(1, dim)), whole(2, type), part(8, name), part(9, content)));
    return name;
  }

  #newName(): string {
    return `value${++this.#count}`;
  }
}

const types = { float: 1, int64: 7 };

/** A size that is known only with the input has a name. */
type Value = readonly [name: string, type: keyof typeof types, dims: readonly (number | string)[]];

function describe([name, type, dims]: Value): Buffer {
  const shape = join(...dims.map((dim) => part(1, typeof dim === "number" ? whole(1, dim) : part(2, dim))));
  return join(part(1, name), part(2, part(1, join(whole(1, types[type]), part(2, shape)))));
}

function join(...parts: Buffer[]): Buffer {
  return Buffer.concat(parts);
}

function whole(field: number, value: number): Buffer {
  return join(varint(field * 8), varint(value));
}

function part(field: number, value: string | Buffer): Buffer {
  // The length must count bytes, not characters, so the text is encoded first: `part(1, "ab")`
  // gives 10, 2, 97, 98.
  const content = Buffer.from(value);
  return join(varint(field * 8 + 2), varint(content.length), content);
}

function varint(value: number): Buffer {
  const bytes: number[] = [];
  let rest = value;
  // Seven bits a byte, the lowest first, with 128 added while more follow: 300 gives 172, 2. The
  // value must be whole and not negative; the -1 of a shape goes through `integers` as raw content
  // instead.
  for (; rest > 127; rest = Math.floor(rest / 128)) bytes.push((rest % 128) + 128);
  return Buffer.from([...bytes, rest]);
}
