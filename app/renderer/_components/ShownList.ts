export interface Shown<T> {
  id: string;
  /** False while it fades. */
  isOpen: boolean;
  content: T;
}

/** What code puts above the page without having a place there, for one component that draws it. */
export class ShownList<T> {
  #items: readonly Shown<T>[] = [];
  readonly #listeners = new Set<() => void>();

  readonly subscribe = (listener: () => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  readonly getItems = () => this.#items;

  /** Takes the place of what has the same id. */
  show(id: string, content: T): void {
    const item = { id, isOpen: true, content };
    const isKnown = this.#items.some((other) => other.id === id);
    this.#set(isKnown ? this.#items.map((other) => (other.id === id ? item : other)) : [...this.#items, item]);
  }

  close(id: string): void {
    this.#set(this.#items.map((item) => (item.id === id ? { ...item, isOpen: false } : item)));
  }

  /** To be called when it has faded. */
  remove(id: string): void {
    this.#set(this.#items.filter((item) => item.id !== id));
  }

  #set(items: readonly Shown<T>[]): void {
    this.#items = items;
    for (const listener of this.#listeners) listener();
  }
}
