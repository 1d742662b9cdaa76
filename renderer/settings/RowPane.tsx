import { Fragment } from "react";
import { changeSetting, useSetting } from "../stores/settings";
import {
  FileLocationField,
  NumberField,
  Row,
  Select,
  type SelectOption,
  Subheading,
  TextInput,
  Toggle,
} from "./controls";
import type {
  ChoiceControl,
  LocationControl,
  NumberControl,
  SettingControl,
  SettingRow,
  SwitchControl,
  TextControl,
} from "./rows";

interface RowPaneProps {
  rows: readonly SettingRow[];
  /** Those that can be chosen. */
  translations: readonly SelectOption[];
}

/** Draws the rows of a table. Each follows its own setting alone. */
export function RowPane({ rows, translations }: RowPaneProps) {
  return rows.map(({ subheading, label, description, control }) => (
    <Fragment key={control.kind === "translation" ? control.kind : control.setting}>
      {subheading && <Subheading>{subheading}</Subheading>}
      <Row label={label} description={description}>
        {drawControl(control, translations)}
      </Row>
    </Fragment>
  ));
}

function drawControl(control: SettingControl, translations: readonly SelectOption[]) {
  switch (control.kind) {
    case "switch":
      return <SwitchSetting {...control} />;
    case "number":
      return <NumberSetting {...control} />;
    case "text":
      return <TextSetting {...control} />;
    case "location":
      return <LocationSetting {...control} />;
    case "choice":
      return <ChoiceSetting {...control} />;
    case "translation":
      return <TranslationSetting translations={translations} />;
  }
}

function SwitchSetting({ setting, name }: SwitchControl) {
  return (
    <Toggle
      checked={useSetting(setting)}
      ariaLabel={name}
      onChange={(checked) => changeSetting(setting, checked)}
    />
  );
}

function NumberSetting({ setting, ...field }: NumberControl) {
  return (
    <NumberField
      {...field}
      value={useSetting(setting)}
      onChange={(value) => changeSetting(setting, value)}
    />
  );
}

function TextSetting({ setting, name, ...field }: TextControl) {
  return (
    <TextInput
      {...field}
      value={useSetting(setting)}
      ariaLabel={name}
      onChange={(text) => changeSetting(setting, text)}
    />
  );
}

function LocationSetting({ setting, name, placeholder }: LocationControl) {
  return (
    <FileLocationField
      value={useSetting(setting)}
      ariaLabel={name}
      specifiedPlaceholder={placeholder}
      onChange={(location) => changeSetting(setting, location)}
    />
  );
}

function ChoiceSetting({ setting, options }: ChoiceControl) {
  return (
    <Select
      value={String(useSetting(setting) || options[0]?.value)} // nothing counts as the first
      options={options.map(({ value, label }) => ({ value: String(value), label }))}
      onChange={(chosen) => {
        const option = options.find(({ value }) => String(value) === chosen);
        if (option) changeSetting(setting, option.value);
      }}
    />
  );
}

function TranslationSetting({ translations }: Pick<RowPaneProps, "translations">) {
  return (
    <Select
      value={useSetting("defaultBibleTranslation")}
      options={translations}
      onChange={(id) => changeSetting("defaultBibleTranslation", id)}
    />
  );
}
