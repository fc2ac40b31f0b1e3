/** The service's pages use the client's palette. */
export const PAGE_STYLE = `
:root {
  --paper: #f8f7f3; --sheet: #fffefb; --wash: #efede6; --hair: #dfdcd3; --edge: #c6c3b9;
  --pencil: #85837a; --ink: #22201c; --ink-2: #46443d; --ink-3: #62625b; --flame: #c8321a;
  --flame-hover: #ad2913; --bad: #a01c44;
  font: 400 14px/24px "PingFang SC", "Microsoft YaHei", "Noto Sans CJK SC", "Noto Sans SC", sans-serif;
  color: var(--ink); background: var(--paper); text-autospace: normal;
}
* { box-sizing: border-box; }
body { margin: 0; }
header, main, footer { width: min(880px, 100%); margin: 0 auto; padding: 24px 32px; }
header { display: flex; align-items: center; gap: 24px; }
a { color: var(--ink); text-underline-offset: 3px; }
header a { color: var(--ink-2); text-decoration: none; }
header a:hover { color: var(--ink); }
header .brand { display: flex; margin-right: auto; }
.narrow { width: min(440px, 100%); } main.narrow { padding-top: 8vh; }
h1 { font-size: 32px; line-height: 52px; font-weight: 600; margin: 0 0 8px; }
h2 { font-size: 18px; line-height: 28px; font-weight: 600; margin: 0; }
p { margin: 0 0 16px; color: var(--ink-2); }
.note { font-size: 12px; line-height: 18px; color: var(--ink-3); }
.error { color: var(--bad); }
form { display: grid; gap: 16px; max-width: 440px; margin: 24px 0; }
label { display: grid; gap: 4px; font-weight: 600; }
label.check { display: flex; align-items: center; gap: 8px; font-weight: 400; }
input:not([type=checkbox]) { height: 36px; padding: 0 12px; font: inherit; font-weight: 400; color: inherit; background: var(--sheet); border: 1px solid var(--pencil); border-radius: 8px; }
input[type=checkbox] { width: 18px; height: 18px; accent-color: var(--ink); }
input:focus { outline: none; border-color: var(--ink); box-shadow: 0 0 0 3px rgb(34 32 28 / 14%); }
button, .button { display: inline-flex; align-items: center; justify-content: center; height: 36px; padding: 0 16px; font: inherit; font-size: 13px; font-weight: 600; border: 1px solid var(--edge); border-radius: 8px; background: var(--sheet); color: var(--ink); text-decoration: none; cursor: pointer; }
button:hover, .button:hover { background: var(--wash); }
.main { height: 44px; border: 0; background: var(--flame); color: #fff; }
.main:hover { background: var(--flame-hover); }
:is(a, button):focus-visible { outline: 2px solid var(--ink); outline-offset: 2px; }
pre { padding: 12px; white-space: pre-wrap; word-break: break-all; background: var(--wash); border-radius: 8px; user-select: all; }
.cards { display: grid; grid-template-columns: repeat(auto-fill, minmax(240px, 1fr)); gap: 16px; margin: 24px 0; }
.card { display: grid; gap: 12px; align-content: start; padding: 16px; background: var(--sheet); border: 1px solid var(--hair); border-radius: 12px; }
.card header { width: auto; margin: 0; padding: 0; gap: 12px; }
.card img.avatar { width: 36px; height: 36px; border-radius: 999px; }
.card p { margin: 0; min-height: 48px; }
.images { display: grid; grid-template-columns: repeat(3, 1fr); gap: 16px; margin: 24px 0; }
.images figure { margin: 0; } .images img { width: 100%; display: block; }
`
