import { Eye, EyeOff } from "lucide-react";
import { useState } from "react";
import { IconButton } from "../controls/IconButton.tsx";
import { TextInput } from "./TextInput.tsx";

interface SecretInputProps {
  value: string;
  onChange: (value: string) => void;
  placeholder?: string;
  /** For what the owner has just typed in the clear, and should read once more. */
  startsShown?: boolean;
}

/** For keys, tokens and passwords. Neither spelling help nor the browser's memory gets to see them. */
export function SecretInput({ value, onChange, placeholder, startsShown = false }: SecretInputProps) {
  const [isShown, setIsShown] = useState(startsShown);
  return (
    <span className="flex items-center gap-1">
      <TextInput
        type={isShown ? "text" : "password"}
        value={value}
        onChange={onChange}
        placeholder={placeholder}
        autoComplete="new-password"
        spellCheck={false}
        className="flex-1 font-mono"
      />
      <IconButton icon={isShown ? EyeOff : Eye} label={isShown ? "Hide" : "Show"} onClick={() => setIsShown(!isShown)} />
    </span>
  );
}
