import { type IconProps, LineIcon } from "../ui/icons";
import { HIGHLIGHT_NIB, type HighlightColor } from "./highlights";

export function PencilIcon(props: IconProps) {
  return (
    <LineIcon {...props}>
      <path d="m4 20 1-4.5L16.2 4.3a1.8 1.8 0 0 1 2.5 0l1 1a1.8 1.8 0 0 1 0 2.5L8.5 19zM14 6.5l3.5 3.5" />
    </LineIcon>
  );
}

/** An arrow into a bar. */
export function InsertIcon(props: IconProps) {
  return (
    <LineIcon {...props}>
      <path d="M20 4v16M3.5 12H15M10.5 7.5 15 12l-4.5 4.5" />
    </LineIcon>
  );
}

/** Two overlapping sheets. */
export function CopyIcon(props: IconProps) {
  return (
    <LineIcon {...props}>
      <rect x="8.5" y="8.5" width="12" height="12" rx="2" />
      <path d="M15.5 8.5v-3a2 2 0 0 0-2-2h-8a2 2 0 0 0-2 2v8a2 2 0 0 0 2 2h3" />
    </LineIcon>
  );
}

/** A marker above a line in its colour. */
export function MarkerIcon({ color, ...props }: IconProps & { color: HighlightColor }) {
  return (
    <LineIcon {...props}>
      <path d="M9 12.5 16.5 4l3.5 3.2-7.3 8.6-3.2.7zM9.5 16.5 6 16.7l1.5-2.3" />
      {color === "none" ? (
        <path d="M4 21h16" opacity="0.5" />
      ) : (
        <path d="M4 21h16" stroke={HIGHLIGHT_NIB[color]} strokeWidth="3" />
      )}
    </LineIcon>
  );
}

export function ChevronDownIcon(props: IconProps) {
  return (
    <LineIcon {...props}>
      <path d="m6 9.5 6 6 6-6" />
    </LineIcon>
  );
}

export function CheckIcon(props: IconProps) {
  return (
    <LineIcon {...props}>
      <path d="m5 12.5 4.5 4.5L19 7.5" />
    </LineIcon>
  );
}
