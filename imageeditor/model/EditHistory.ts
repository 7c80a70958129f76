import { isEqual } from "es-toolkit";
import { makeAutoObservable } from "mobx";
import type { Picture } from "./Picture.ts";

export interface Step {
  picture: Picture;
  /** Keys of labels, or texts that are shown as they are. */
  title: string;
  detail?: string;
}

/** Every state that the picture has had, and the one that counts now. */
export class EditHistory {
  steps: readonly Step[];
  index = 0;

  constructor(readonly original: Picture) {
    this.steps = [{ picture: original, title: "Load" }];
    makeAutoObservable(this, {}, { deep: false });
  }

  get picture(): Picture {
    return this.steps[this.index]?.picture ?? this.original;
  }

  /** False again when edits cancel each other out, as two flips do. */
  get isChanged(): boolean {
    return !isEqual(this.picture, this.original);
  }

  get canUndo(): boolean {
    return this.index > 0;
  }

  get canRedo(): boolean {
    return this.index < this.steps.length - 1;
  }

  /** Drops the steps that were undone. One that changes nothing is not kept. */
  add(step: Step): void {
    if (isEqual(step.picture, this.picture)) return;
    this.steps = [...this.steps.slice(0, this.index + 1), step];
    this.index++;
  }

  goTo(index: number): void {
    if (index >= 0 && index < this.steps.length) this.index = index;
  }
}
