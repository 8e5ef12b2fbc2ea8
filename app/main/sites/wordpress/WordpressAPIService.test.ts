import { afterEach, expect, test, vi } from "vitest";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import type { HttpGateway } from "../../platform/http/HttpGateway.ts";
import { WordpressAPIService } from "./WordpressAPIService.ts";

afterEach(() => {
  vi.useRealTimers();
});

test("the languages are asked for once an hour, and without network English is left", async () => {
  vi.useFakeTimers();
  const jsonRequest = vi.fn<HttpGateway["jsonRequest"]>().mockRejectedValue(new Error("There is no network."));
  const httpGateway = { jsonRequest } as unknown as HttpGateway;
  const service = new WordpressAPIService({ orvelLogger, httpGateway, addIpcAsyncListener: () => {} });
  const english = { label: "English (United States)", value: "en_US" };
  expect(await service.getWordpressTranslations()).toEqual([english]);

  const translations = [
    { language: "sv_SE", native_name: "Svenska" },
    { language: "de_DE", native_name: "Deutsch" },
  ];
  jsonRequest.mockResolvedValue({ translations });
  const all = [{ label: "Deutsch", value: "de_DE" }, english, { label: "Svenska", value: "sv_SE" }];
  expect(await service.getWordpressTranslations()).toEqual(all);
  vi.advanceTimersByTime(3_599_000);
  expect(await service.getWordpressTranslations()).toEqual(all);
  expect(jsonRequest).toHaveBeenCalledTimes(2);

  vi.advanceTimersByTime(2000);
  jsonRequest.mockRejectedValue(new Error("There is no network."));
  expect(await service.getWordpressTranslations()).toEqual([english]);
});
