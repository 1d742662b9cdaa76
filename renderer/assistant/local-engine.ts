import type { Api } from "../../shared/bridge-contract";
import type { LlamaModelsState } from "../../shared/llama";
import { Store } from "../stores/store";
import type { LocalEngine } from "./models";

type LlamaRequests = Pick<
  Api["llama"],
  "getEngineStatus" | "getModelsState" | "setActiveModel" | "onModelEvent"
>;

const NO_MODELS: LlamaModelsState = { active: null, models: [], customModels: [] };

/** What the window knows of the offline AI. */
export class LocalEngineStore extends Store<LocalEngine> {
  #backEnd: LlamaRequests;
  #requests = 0;

  constructor(backEnd: LlamaRequests) {
    super({ isAvailable: null, models: null });
    this.#backEnd = backEnd;
  }

  /** Asks for all of it, and for the models again whenever one changes. Returns the way to end it. */
  follow = (): (() => void) => {
    const asked = [this.#backEnd.getEngineStatus(), this.#backEnd.getModelsState()] as const;
    Promise.all(asked).then(
      ([{ available }, models]) => this.setState({ isAvailable: available, models }),
      () => this.setState({ ...this.getState(), models: this.getState().models ?? NO_MODELS }),
    );
    return this.#backEnd.onModelEvent(() => void this.#loadModels());
  };

  /** Fails when the model's file has gone. */
  setActiveModel = (id: string): Promise<void> => this.#backEnd.setActiveModel(id);

  async #loadModels(): Promise<void> {
    const request = ++this.#requests;
    const models = await this.#backEnd.getModelsState().catch(() => null);
    if (models && request === this.#requests) this.setState({ ...this.getState(), models });
  }
}
