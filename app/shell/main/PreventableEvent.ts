import type { Preventable } from "../shell.ts";

export class PreventableEvent implements Preventable {
  isPrevented = false;

  preventDefault(): void {
    this.isPrevented = true;
  }
}
