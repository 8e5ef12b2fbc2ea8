/** Objects that pages may read and call. Only the members given to `expose` are accessible. */
export class RemoteObjects {
  readonly #objects = new Map<string, { target: object; members: ReadonlySet<string> }>();

  expose<T extends object>(name: string, target: T, members: readonly (keyof T & string)[]): void {
    this.#objects.set(name, { target, members: new Set(members) });
  }

  read(name: string, member: string): unknown {
    return Reflect.get(this.#find(name, member), member);
  }

  run(name: string, member: string, args: unknown[]): unknown {
    const target = this.#find(name, member);
    const method: unknown = Reflect.get(target, member);
    if (typeof method !== "function") throw new TypeError(`${name}.${member} is not a function.`);
    return Reflect.apply(method, target, args);
  }

  #find(name: string, member: string): object {
    const exposed = this.#objects.get(name);
    if (!exposed?.members.has(member)) throw new Error(`Windows have no access to ${name}.${member}.`);
    return exposed.target;
  }
}
