/*
 * Shows the form fields of the kit, grouped into text, choices and amounts. Each group is a
 * component with its own state, so typing in one does not render the others again. The fields are
 * controlled: a value goes down from useState, and the setter comes back as onChange with the new
 * value itself, not an event. Nothing is saved or sent here, so the starting values return when
 * the page is loaded again.
 */
import { Columns2, Rows2, Search, Square } from "lucide-react";
import { useState } from "react";
import { Checkbox } from "../fields/Checkbox.tsx";
import { Field } from "../fields/Field.tsx";
import { NumberInput } from "../fields/NumberInput.tsx";
import { SecretInput } from "../fields/SecretInput.tsx";
import { SegmentedControl } from "../fields/SegmentedControl.tsx";
import { Select } from "../fields/Select.tsx";
import { Slider } from "../fields/Slider.tsx";
import { Switch } from "../fields/Switch.tsx";
import { TextArea } from "../fields/TextArea.tsx";
import { TextInput } from "../fields/TextInput.tsx";
import { Sample } from "./Sample.tsx";

/**
 * Holds no state itself and only sets the order of the three groups. They return fragments, so
 * their samples become siblings in the section around them.
 */
export function FieldSamples() {
  return (
    <>
      <TextSamples />
      <ChoiceSamples />
      <AmountSamples />
    </>
  );
}

/**
 * Inputs that stand outside a Field carry an aria-label, since no visible label names them. Those
 * inside a Field leave that to its label.
 */
function TextSamples() {
  const [name, setName] = useState("Morning report");
  // The comma goes with the error beside it, "Write it like shop.example." That error is fixed
  // text: no check runs here, so it stays whatever is typed.
  const [address, setAddress] = useState("shop,example");
  // Starts empty so that the placeholder can be seen.
  const [search, setSearch] = useState("");
  const [secret, setSecret] = useState("a-long-provider-key");
  // The \n makes two lines from the start, which gives the growing text area some height to show.
  const [notes, setNotes] = useState("Read the three newest orders.\nWrite one line about each.");
  return (
    <>
      <Sample name="Field" file="fields/Field.tsx" use="Gives any control its label, and a hint or the error.">
        <div className="grid gap-4 tablet:grid-cols-2">
          <Field label="Name" hint="Shown in the list of bots.">
            <TextInput value={name} onChange={setName} />
          </Field>
          <Field label="Address" error="Write it like shop.example.">
            <TextInput value={address} onChange={setAddress} />
          </Field>
        </div>
      </Sample>
      <Sample name="TextInput" file="fields/TextInput.tsx" use="One line of text.">
        <div className="grid gap-2 tablet:grid-cols-2">
          <TextInput aria-label="Search" icon={Search} placeholder="Search conversations" value={search} onChange={setSearch} />
          <TextInput aria-label="Not yours to change" value="Set by the host" onChange={setSearch} disabled />
        </div>
      </Sample>
      <Sample name="TextArea" file="fields/TextArea.tsx" use="Several lines. Grows with its text.">
        <TextArea aria-label="Instructions" value={notes} onChange={setNotes} />
      </Sample>
      <Sample name="SecretInput" file="fields/SecretInput.tsx" use="Keys, tokens and passwords.">
        <Field label="Provider key">
          <SecretInput value={secret} onChange={setSecret} />
        </Field>
      </Sample>
    </>
  );
}

/**
 * "as const" keeps the values as literals, from which the state below takes its type: "managed",
 * "own" or "local". A new entry here widens that type by itself.
 */
const models = [
  { value: "managed", label: "Managed model", hint: "No key needed" },
  { value: "own", label: "Own provider", hint: "With your key" },
  { value: "local", label: "Local model", hint: "Runs on this machine" },
] as const;

/**
 * Works like the models above, with an icon in place of a hint. Its values also form the type of
 * the layout state.
 */
const layouts = [
  { value: "single", label: "Single", icon: Square },
  { value: "columns", label: "Side by side", icon: Columns2 },
  { value: "rows", label: "Stacked", icon: Rows2 },
] as const;

function ChoiceSamples() {
  // Null means that nothing is chosen yet, and the placeholder "Choose a model" goes with that.
  // The type lists null beside the three values for this start only.
  const [model, setModel] = useState<(typeof models)[number]["value"] | null>(null);
  // Has no null, unlike the model: one of the three layouts is chosen from the start.
  const [layout, setLayout] = useState<(typeof layouts)[number]["value"]>("columns");
  // Moves only the first checkbox. The disabled one has a fixed isChecked of false.
  const [isKept, setIsKept] = useState(true);
  // Two switches share this one value, the second turned round. At the start "Speak replies" is on
  // and "Wake word" off; switching "Wake word" on passes true, stores false, and so switches
  // "Speak replies" off. The two can't be on together.
  const [isSpoken, setIsSpoken] = useState(true);
  return (
    <>
      <Sample name="Select" file="fields/Select.tsx" use="One of many.">
        <div className="grid gap-4 tablet:grid-cols-2">
          <Field label="Model">
            <Select options={models} value={model} onChange={setModel} placeholder="Choose a model" />
          </Field>
        </div>
      </Sample>
      <Sample name="SegmentedControl" file="fields/SegmentedControl.tsx" use="One of a few, all in sight.">
        <SegmentedControl label="Layout" options={layouts} value={layout} onChange={setLayout} />
      </Sample>
      <Sample name="Checkbox" file="fields/Checkbox.tsx" use="In a form: counts when a button is pressed.">
        <div>
          <Checkbox label="Keep a copy of the report" isChecked={isKept} onChange={setIsKept} />
          <Checkbox label="Send it by mail" isChecked={false} onChange={setIsKept} isDisabled />
        </div>
      </Sample>
      <Sample name="Switch" file="fields/Switch.tsx" use="In settings: takes effect at once.">
        <div>
          <Switch label="Speak replies" hint="Uses the voice of the active bot." isOn={isSpoken} onChange={setIsSpoken} />
          <Switch label="Wake word" isOn={!isSpoken} onChange={(isOn) => setIsSpoken(!isOn)} />
          <Switch label="Needs a microphone" isOn={false} onChange={setIsSpoken} isDisabled />
        </div>
      </Sample>
    </>
  );
}

/**
 * Each starting value lies inside the limits given to its control: 15 in 1 to 240, 8 in 0 to 64,
 * 1.2 in 0.5 to 2. Keep that so when changing either side.
 */
function AmountSamples() {
  const [minutes, setMinutes] = useState(15);
  // Goes with a step of 0.5, so one step up from 8 is 8.5.
  const [memory, setMemory] = useState(8);
  // Steps of 0.1 don't add up exactly in binary, so the label is rounded to one decimal:
  // 1.2000000000000002 still reads "1.2×".
  const [speed, setSpeed] = useState(1.2);
  return (
    <>
      <Sample name="NumberInput" file="fields/NumberInput.tsx" use="An exact figure. Arrow keys change it, with Shift by ten steps.">
        <div className="flex flex-wrap gap-4">
          <Field label="Pause between runs">
            <NumberInput value={minutes} onChange={setMinutes} min={1} max={240} unit="min" />
          </Field>
          <Field label="Memory">
            <NumberInput value={memory} onChange={setMemory} min={0} max={64} step={0.5} unit="GB" />
          </Field>
        </div>
      </Sample>
      <Sample name="Slider" file="fields/Slider.tsx" use="An amount that is judged by eye or ear.">
        <Slider
          label="Speaking speed"
          value={speed}
          onChange={setSpeed}
          min={0.5}
          max={2}
          step={0.1}
          format={(value) => `${value.toFixed(1)}×`}
        />
      </Sample>
    </>
  );
}
