import type { AppSettings, FileLocation } from "../../shared/settings";

/** A row of a pane: what it is called, and the control that changes its setting. */
export interface SettingRow {
  /** Above the first row of a group. */
  subheading?: string;
  label: string;
  description: string;
  control: SettingControl;
}

/** The setting decides which control it can have, and which values that offers. */
export type SettingControl =
  | SwitchControl
  | NumberControl
  | TextControl
  | LocationControl
  | ChoiceControl
  | TranslationControl;

export interface SwitchControl {
  kind: "switch";
  setting: KeyOf<boolean>;
  /** For screen readers, here and below. Left out where the label says enough. */
  name?: string;
}

export interface NumberControl {
  kind: "number";
  setting: KeyOf<number>;
  min: number;
  max: number;
  /** Of the arrows beside the field: any number between can be typed. */
  step: number;
  suffix?: string;
}

export interface TextControl {
  kind: "text";
  setting: KeyOf<string>;
  name?: string;
  placeholder: string;
  /** In px. */
  width: number;
  mono?: boolean;
}

export interface LocationControl {
  kind: "location";
  setting: KeyOf<FileLocation>;
  name: string;
  placeholder: string;
}

export type ChoiceControl = {
  [Key in ChoiceKey]: {
    kind: "choice";
    setting: Key;
    options: { value: AppSettings[Key]; label: string }[];
  };
}[ChoiceKey];

/** Offers what is installed. */
interface TranslationControl {
  kind: "translation";
}

/** The settings that hold any value of a type. */
type KeyOf<Value> = {
  [Key in keyof AppSettings]: [Value, AppSettings[Key]] extends [AppSettings[Key], Value]
    ? Key
    : never;
}[keyof AppSettings];

/** Those that hold one of a few. Of a language any code is legal, but nobody should have to know it. */
type ChoiceKey =
  | "transcriptionLanguage"
  | Exclude<
      {
        [Key in keyof AppSettings]: AppSettings[Key] extends string | number ? Key : never;
      }[keyof AppSettings],
      KeyOf<string> | KeyOf<number> | "version"
    >;
