import type { ComponentType } from "react";
import * as icons from "./icons";

const { IconButton, LineIcon, ...DRAWINGS } = icons;

/** Every icon with its name, and the header's button around one of them, for their tests. */
export function IconStage() {
  return (
    <>
      {Object.entries<ComponentType<icons.IconProps>>(DRAWINGS).map(([name, Icon]) => (
        <figure key={name}>
          <Icon />
          <figcaption>{name}</figcaption>
        </figure>
      ))}
      <IconButton title="Search">
        <icons.SearchIcon size={18} />
      </IconButton>
      <IconButton title="Find" className="own-look" />
    </>
  );
}
