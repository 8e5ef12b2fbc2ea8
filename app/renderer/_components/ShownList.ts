export interface Shown<T> {
  id: string;
  /** False while it fades out. */
  isOpen: boolean;
  content: T;
}

/** Toasts or modals that any code can open. One component subscribes to the list and renders them. */
export class ShownList<T> {
  #items: readonly Shown<T>[] = [];
  readonly #listeners = new Set<() => void>();

  readonly subscribe = (listener: () => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  readonly getItems = () => this.#items;

  /** Replaces the item with the same id, if there is one. */
  show(id: string, content: T): void {
    const item = { id, isOpen: true, content };
    const isKnown = this.#items.some((other) => other.id === id);
    this.#set(isKnown ? this.#items.map((other) => (other.id === id ? item : other)) : [...this.#items, item]);
  }

  close(id: string): void {
    this.#set(this.#items.map((item) => (item.id === id ? { ...item, isOpen: false } : item)));
  }

  /** Call this when the item has faded out. */
  remove(id: string): void {
    this.#set(this.#items.filter((item) => item.id !== id));
  }

  #set(items: readonly Shown<T>[]): void {
    this.#items = items;
    for (const listener of this.#listeners) listener();
  }
}
