import { BaseAPI, type InitOverrides } from "./BaseAPI.ts";
import type { Configuration } from "./Configuration.ts";
import { conversions } from "./conversions.ts";
import { RequiredError } from "./errors.ts";
import { type Operation, type OperationAnswer, type OperationParameters, operations } from "./operations.ts";
import { type ApiResponse, JSONApiResponse, VoidApiResponse } from "./responses.ts";

type Operations = typeof operations;

/** Whoever asks for nothing in particular may leave out the parameters. Without a need to sign in, there are none. */
type Arguments<Description extends Operation> = Description extends { basic: true } | { bearer: true }
  ? object extends OperationParameters<Description>
    ? [parameters?: OperationParameters<Description>, initOverrides?: InitOverrides]
    : [parameters: OperationParameters<Description>, initOverrides?: InitOverrides]
  : [initOverrides?: InitOverrides];

/** Each operation has two forms. With `Raw` in its name, it returns the answer before its body is read. */
type Methods<Descriptions extends Record<string, Operation>> = {
  [Name in keyof Descriptions & string as `${Name}Raw`]: (
    ...args: Arguments<Descriptions[Name]>
  ) => Promise<ApiResponse<OperationAnswer<Descriptions[Name]>>>;
} & {
  [Name in keyof Descriptions]: (
    ...args: Arguments<Descriptions[Name]>
  ) => Promise<OperationAnswer<Descriptions[Name]>>;
};

type Apis = {
  [Name in keyof Operations]: new (configuration?: Configuration) => BaseAPI & Methods<Operations[Name]>;
};

/** A class for each kind of thing on the hosting platform, such as `new apis.SiteApi(configuration).listSites()`. */
export const apis = Object.fromEntries(
  Object.entries(operations).map(([name, descriptions]) => [name, createApi(name, descriptions)]),
) as unknown as Apis;

function createApi(className: string, descriptions: Record<string, Operation>): typeof BaseAPI {
  const Api = { [className]: class extends BaseAPI {} }[className]!;
  for (const [name, operation] of Object.entries(descriptions)) {
    const raw = function (this: BaseAPI, ...args: unknown[]) {
      const isOpen = !operation.basic && !operation.bearer;
      const [parameters, initOverrides] = isOpen ? [{}, args[0]] : args;
      return send(this, name, operation, Object(parameters) as Parameters, initOverrides as InitOverrides);
    };
    const plain = async function (this: BaseAPI, ...args: unknown[]) {
      return await (await raw.apply(this, args)).value();
    };
    Object.assign(Api.prototype, { [`${name}Raw`]: raw, [name]: plain });
  }
  return Api;
}

type Parameters = Record<string, unknown>;

async function send(
  api: BaseAPI,
  name: string,
  operation: Operation,
  parameters: Parameters,
  initOverrides?: InitOverrides,
): Promise<ApiResponse<unknown>> {
  const [method = "", template = ""] = operation.request.split(" ");
  const path = template.replace(/\{(\w+)\}/g, (_, key: string) => {
    const parameter = key.replace(/_(\w)/g, (_match, letter: string) => letter.toUpperCase());
    return encodeURIComponent(String(demand(parameters, parameter, name)));
  });
  const body = operation.body && conversions[`${operation.body}ToJSON`](demand(parameters, "body", name) as never);
  const query = (operation.query ?? [])
    .filter((parameter) => parameters[parameter] !== undefined)
    .map((parameter) => [parameter === "accountId" ? "account_id" : parameter, parameters[parameter]]);
  const authorization = authorize(api.configuration, operation) ?? parameters.authorization?.toString();
  // Others may stand in the configuration.
  const headers = {
    ...(operation.body && { "Content-Type": "application/json" }),
    ...(authorization !== undefined && { Authorization: authorization }),
  };
  const response = await api.request(
    { path, method, headers, query: Object.fromEntries(query) as object, body },
    initOverrides,
  );
  return operation.answer
    ? new JSONApiResponse(response, conversions[`${operation.answer}FromJSON`])
    : new VoidApiResponse(response);
}

function demand(parameters: Parameters, field: string, operation: string): unknown {
  const value = parameters[field] ?? undefined;
  if (value !== undefined) return value;
  throw new RequiredError(
    field,
    `Required parameter requestParameters.${field} was null or undefined when calling ${operation}.`,
  );
}

function authorize({ accessToken, username, password }: Configuration, operation: Operation): string | undefined {
  if (operation.bearer && accessToken) return `Bearer ${accessToken}`;
  if (!operation.basic || (!username && !password)) return undefined;
  const bytes = new TextEncoder().encode(`${username ?? ""}:${password ?? ""}`);
  return `Basic ${btoa(String.fromCharCode(...bytes))}`;
}
