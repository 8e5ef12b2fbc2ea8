import { endpoints } from "../../shared/constants/endpoints.ts";

const shortLink = (name: string) => `${endpoints.shortLinks}/${name}/`;

export const supportLinks = {
  helpDocs: shortLink("help-docs"),
  askCommunity: shortLink("ask-community"),
  requestFeature: shortLink("request-feature"),
  reportBug: shortLink("report-bug"),
  forums: shortLink("forums"),
  veltrane: shortLink("veltrane"),
  veltraneChat: shortLink("veltrane-chat"),
  veltranePlans: shortLink("veltrane-plans"),
  tarnwell: shortLink("tarnwell"),
  tarnwellChat: shortLink("tarnwell-chat"),
  tarnwellSignUp: shortLink("tarnwell-sign-up"),
};
