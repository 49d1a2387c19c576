/*
 * Shows the chosen option in a field and opens a list of the others. The parent holds the choice,
 * while whether the list is open is kept here, because both Radix and the Back handling have to
 * change it. The list is drawn through a portal, outside the element that holds the field, and
 * gets its layer from the overlay around it.
 */
import { Check, ChevronsUpDown } from "lucide-react";
import * as Radix from "radix-ui/select";
import { useState } from "react";
import { classes } from "../classes.ts";
import { useBackCloses } from "../hooks/use-back-closes.ts";
import { menuItemLook, menuLook } from "../overlays/menu-look.ts";
import { useSurroundingOverlay } from "../overlays/overlay-layer.ts";
import { choiceLook, fieldLook, useFieldLink } from "./field-context.ts";

interface SelectProps<Value extends string> {
  /** Its name where no `Field` gives one. */
  label?: string;
  /**
   * `value` is also the React key, so it has to be unique. Only `label` is repeated in the closed
   * field; `hint` stays in the list.
   */
  options: readonly { value: Value; label: string; hint?: string }[];
  /** Null while nothing is chosen. */
  value: Value | null;
  onChange: (value: Value) => void;
  placeholder?: string;
}

export function Select<Value extends string>({ label, options, value, onChange, placeholder = "Choose" }: SelectProps<Value>) {
  const link = useFieldLink();
  // The portal takes the list out of its surroundings, so the layer has to be handed to it as a
  // class.
  const { layer } = useSurroundingOverlay();
  const [isOpen, setIsOpen] = useState(false);
  // Away from the desktop layout, an open list has an entry in the browser's history, and Back
  // closes it. However else it closes, the state turns false and the entry is given up.
  useBackCloses(isOpen, () => setIsOpen(false));
  return (
    <Radix.Root open={isOpen} onOpenChange={setIsOpen} value={value ?? ""} onValueChange={(next) => onChange(next as Value)}>
      <Radix.Trigger
        {...link}
        aria-label={label}
        className={classes(fieldLook, choiceLook, "data-placeholder:text-soft [&>span]:min-w-0 [&>span]:flex-1 [&>span]:truncate")}
      >
        <Radix.Value placeholder={placeholder} />
        <ChevronsUpDown aria-hidden className="size-3.5 text-soft" />
      </Radix.Trigger>
      <Radix.Portal>
        <Radix.Content
          data-overlay
          position="popper"
          sideOffset={4}
          collisionPadding={8}
          className={classes(layer, menuLook, "max-h-(--radix-select-content-available-height) max-w-[min(480px,calc(100vw-16px))] min-w-(--radix-select-trigger-width)")}
        >
          <Radix.Viewport>
            {options.map((option) => (
              <Radix.Item key={option.value} value={option.value} className={classes(menuItemLook, "py-1")}>
                <span className="min-w-0 flex-1">
                  <Radix.ItemText>{option.label}</Radix.ItemText>
                  {option.hint && <span className="block text-label text-soft">{option.hint}</span>}
                </span>
                <span className="w-4">
                  <Radix.ItemIndicator>
                    <Check aria-hidden className="text-accent" />
                  </Radix.ItemIndicator>
                </span>
              </Radix.Item>
            ))}
          </Radix.Viewport>
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}
