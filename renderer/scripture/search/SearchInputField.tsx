import { SearchField } from "../../ui/SearchField";

interface SearchInputFieldProps {
  query: string;
  onChange: (text: string) => void;
  /** While there is nothing to search yet. */
  disabled: boolean;
}

export function SearchInputField({ disabled, ...field }: SearchInputFieldProps) {
  return (
    <SearchField
      label="Search Scripture"
      waitingText={disabled ? "Loading Scripture…" : undefined}
      {...field}
    />
  );
}
