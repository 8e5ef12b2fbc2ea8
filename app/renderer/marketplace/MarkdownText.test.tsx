import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { MarkdownText } from "./MarkdownText.tsx";

test.each([
  ["HTML", `<b onclick="alert(1)">Hi</b>`, "<p>&lt;b onclick=&quot;alert(1)&quot;&gt;Hi&lt;/b&gt;</p>"],
  ["a script", "<script>alert(1)</script>", "&lt;script&gt;alert(1)&lt;/script&gt;"],
  ["a link to the web", "[notes](https://a.example/b)", `<a href="https://a.example/b">notes</a>`],
  ["a link that runs code", "[notes](javascript:alert(1))", "<p>notes</p>"],
  ["a link to a file", "[notes](file:///etc/passwd) [here](#top)", "<p>notes here</p>"],
  ["a secure picture", "![Chart](https://a.example/b.png)", `<img alt="Chart" src="https://a.example/b.png"/>`],
  ["another picture", "![Chart](http://a.example/b.png)", "<p>Chart</p>"],
  ["a heading", "# Orvel", "<h2>Orvel</h2>"],
])("%s in a text from outside is safe", (_what, text, expected) => {
  expect(renderToStaticMarkup(<MarkdownText>{text}</MarkdownText>)).toContain(expected);
});
