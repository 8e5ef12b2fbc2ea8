/** An answer of the API whose body is read on demand. */
export interface ApiResponse<Value> {
  readonly raw: Response;
  value(): Promise<Value>;
}

export class JSONApiResponse<Value> implements ApiResponse<Value> {
  readonly raw: Response;
  readonly #transform: (json: unknown) => Value;

  constructor(raw: Response, transform: (json: unknown) => Value = (json) => json as Value) {
    this.raw = raw;
    this.#transform = transform;
  }

  async value(): Promise<Value> {
    return this.#transform(await this.raw.json());
  }
}

export class VoidApiResponse implements ApiResponse<void> {
  readonly raw: Response;

  constructor(raw: Response) {
    this.raw = raw;
  }

  async value(): Promise<void> {}
}

export class BlobApiResponse implements ApiResponse<Blob> {
  readonly raw: Response;

  constructor(raw: Response) {
    this.raw = raw;
  }

  value(): Promise<Blob> {
    return this.raw.blob();
  }
}

export class TextApiResponse implements ApiResponse<string> {
  readonly raw: Response;

  constructor(raw: Response) {
    this.raw = raw;
  }

  value(): Promise<string> {
    return this.raw.text();
  }
}
