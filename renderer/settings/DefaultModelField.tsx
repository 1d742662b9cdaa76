/*
 * Lets a person type a model id or pick one, with choices from the provider's live list when there
 * is one and from built-in suggestions otherwise. The field itself holds no draft: typing and
 * picking both go through onChange, and the value comes back as a prop. A hook fetches the live
 * list for the provider, key and finished address, and again on a refresh. Without a key nothing
 * is fetched and the panel of models is hidden, though the field still offers the suggestions.
 */
import { useEffect, useId, useState } from "react";
import type { ProviderModelInfo } from "../../shared/ai/keys";
import { describeProvider, type RemoteProviderId } from "../../shared/ai/providers";
import { api } from "../api";
import { flushSettings } from "../stores/settings";
import { Row, TextInput } from "./controls";
import { suggestModels } from "./providers";
import styles from "./RemoteProviders.module.css";

interface DefaultModelFieldProps {
  provider: RemoteProviderId;
  /** As it stands, for what is suggested. */
  baseUrl: string | undefined;
  /** As it was typed to its end: the models are asked for there. */
  finishedUrl: string | undefined;
  value: string;
  onChange: (model: string) => void;
  /** The key to ask with; `null` without one. */
  keyId: string | null;
}

/** The model that a provider answers with, typed or picked from the list that it reports. */
export function DefaultModelField(props: DefaultModelFieldProps) {
  const { provider, baseUrl, finishedUrl, value, onChange, keyId } = props;
  const listId = useId();
  const { reported, isLoading, refresh } = useReportedModels(provider, finishedUrl, keyId);
  const suggested = suggestModels(provider, baseUrl);
  // Reported models replace the suggestions as a whole; the two are not mixed.
  const models =
    reported.length > 0
      ? reported.map(({ id, contextWindow }) => ({ id, detail: describeContext(contextWindow) }))
      : suggested.map(({ value, label }) => ({ id: value, detail: label }));
  const { usualModel, advice } = describeProvider(provider);
  // The usual model may not be among the suggestions for this address. The placeholder then names
  // the first suggestion, and the usual one only if there are none.
  const hasUsual = suggested.some(({ value }) => value === usualModel);

  return (
    <>
      <Row label="Default model" description={advice}>
        <TextInput
          value={value}
          placeholder={hasUsual ? usualModel : (suggested[0]?.value ?? usualModel)}
          ariaLabel="Default model"
          width={300}
          mono
          listId={listId}
          onChange={onChange}
        />
        <datalist id={listId}>
          {(reported.length > 0
            ? reported.map(({ id, label }) => ({ value: id, label }))
            : suggested
          ).map(({ value, label }) => (
            <option key={value} value={value} label={label} />
          ))}
        </datalist>
      </Row>
      {keyId !== null && (
        <div className={styles.models}>
          <header>
            <span className="qm-label">Available models</span>
            <button type="button" className={styles.quiet} onClick={refresh}>
              {isLoading ? "Loading…" : "Refresh"}
            </button>
          </header>
          {reported.length === 0 && (
            <p className={styles.message}>{explainList(isLoading, suggested.length > 0)}</p>
          )}
          {models.length > 0 && (
            <ul className={styles.modelList}>
              {models.map(({ id, detail }) => (
                <li key={id}>
                  <button type="button" aria-pressed={id === value} onClick={() => onChange(id)}>
                    <span>{id}</span>
                    <small>{detail}</small>
                  </button>
                </li>
              ))}
            </ul>
          )}
        </div>
      )}
    </>
  );
}

/** What the provider has answered last. It stays while another answer is awaited. */
function useReportedModels(
  provider: RemoteProviderId,
  address: string | undefined,
  keyId: string | null,
) {
  const [reported, setReported] = useState<readonly ProviderModelInfo[]>([]);
  const [isLoading, setIsLoading] = useState(false);
  // Its value is never shown; raising it makes the effect below run again with the same provider,
  // key and address.
  const [refreshes, setRefreshes] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the back end reads the address from the file
  useEffect(() => {
    // Drops the list that a former key brought. The loading flag needs no reset here, as the
    // cleanup of the run before has done it.
    if (keyId === null) {
      setReported([]);
      return;
    }
    // Belongs to this run alone. After the cleanup has cleared it, a late answer for a former
    // provider, key or address can't overwrite a newer one.
    let wanted = true;
    const show = (models: readonly ProviderModelInfo[]) => {
      if (!wanted) return;
      setReported(models);
      setIsLoading(false);
    };
    setIsLoading(true);
    // Pending settings must be written before the request, or the list would come from the old
    // address. The flag is checked again after the wait to spare a request nobody needs. A failure
    // of either step empties the list, which brings back the suggestions.
    flushSettings()
      .then(() => (wanted ? api.aiKeys.listModels(provider, keyId) : []))
      .then(show, () => show([]));
    return () => {
      wanted = false;
      // An abandoned run can no longer do this itself, since show returns early. If another run
      // follows with a key, it sets the flag again.
      setIsLoading(false);
    };
  }, [provider, keyId, address, refreshes]);

  return { reported, isLoading, refresh: () => setRefreshes((count) => count + 1) };
}

function describeContext(tokens: number | undefined): string {
  // Counts in thousands, not in units of 1024: 131072 tokens become "131K ctx". An unknown size
  // leaves the detail empty.
  return tokens === undefined ? "" : `${Math.round(tokens / 1000)}K ctx`;
}

/**
 * Used only while no models are reported, so an empty answer reads the same as a failed request.
 */
function explainList(isLoading: boolean, hasSuggestions: boolean): string {
  if (isLoading) return "Fetching the model list from the provider…";
  return hasSuggestions
    ? "Couldn't fetch a live list — showing common picks for this endpoint."
    : "Couldn't fetch a model list. Type your model id in the field above.";
}
