import { useRef, useState } from "react";
import { createRoot } from "react-dom/client";
import { useAnswer } from "../useAnswer.ts";
import { useEscapeToClose } from "../useEscapeToClose.ts";
import { useFocusTrap } from "../useFocusTrap.ts";
import { useKeyboardFocus } from "../useKeyboardFocus.ts";

const tabs = ["Sites", "Installs", "Accounts"];

function Page() {
  const drawer = useRef<HTMLDivElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  const [canSave, setCanSave] = useState(false);
  const { focusableItems, handleKeyDown } = useKeyboardFocus(tabs);
  useFocusTrap({ ref: drawer, isActive: isOpen, returnFocusTo: "#open" });
  useEscapeToClose(() => setIsOpen(false), isOpen);

  return (
    <>
      <button id="open" onClick={() => setIsOpen(true)}>
        Open
      </button>
      <div ref={drawer} hidden={!isOpen}>
        <input aria-label="Name" onChange={() => setCanSave(true)} />
        <button>Cancel</button>
        <button disabled={!canSave}>Save</button>
        <button tabIndex={-1}>For arrow keys</button>
        <button style={{ display: "none" }}>Not shown</button>
      </div>
      {tabs.map((tab, index) => (
        <button
          key={tab}
          ref={(element) => {
            if (element) focusableItems.set(index, element);
          }}
          onKeyDown={(event) => handleKeyDown(event, index)}
        >
          {tab}
        </button>
      ))}
    </>
  );
}

/** Each site's version is only known once its button is clicked. */
function Versions() {
  const [site, setSite] = useState<string>();
  const [answers] = useState(() => new Map<string, (version: string) => void>());
  const { value, askAgain } = useAnswer(site, () => new Promise<string>((resolve) => answers.set(site!, resolve)));
  const [askFromBeginning] = useState(() => askAgain);
  return (
    <>
      <button onClick={askFromBeginning}>Ask again</button>
      {["shop", "blog"].map((name) => (
        <div key={name}>
          <button onClick={() => setSite(name)}>Show {name}</button>
          <button onClick={() => answers.get(name)!(`Version of ${name}`)}>Answer {name}</button>
        </div>
      ))}
      <output>{value ?? "Loading"}</output>
    </>
  );
}

createRoot(document.getElementById("root")!).render(
  <>
    <Page />
    <Versions />
  </>,
);
