// Holds JSON against a form, as a strict receiver does: each member once, in its order, and of its type.
//
// In a form "text", "whole" (number) and "truth" are types, and "text|null" allows null too. An object lists its members
// in order; one whose name ends in "?" may be left out. A list stands around the form of its items.

const types = {
  text: (value) => typeof value === "string",
  whole: (value) => Number.isSafeInteger(value) && value >= 0,
  truth: (value) => typeof value === "boolean",
  null: (value) => value === null,
};

/** What is wrong with the value, as "threats[2].ref is missing"; nothing when all is well. */
export function wrongWith(value, form, at = "it") {
  if (typeof form === "string") {
    return form.split("|").some((type) => types[type](value)) ? undefined : `${at} is no ${form}`;
  }
  if (Array.isArray(form)) {
    if (!Array.isArray(value)) return `${at} is no list`;
    return first(value, (item, index) => wrongWith(item, form[0], `${at}[${index}]`));
  }
  if (typeof value !== "object" || value === null || Array.isArray(value)) return `${at} is no object`;
  const inside = (name) => (at === "it" ? name : `${at}.${name}`);
  const found = Object.keys(value);
  const members = Object.entries(form).map(([name, its]) => [name.replace("?", ""), its, name.endsWith("?")]);
  const missing = members.find(([name, , optional]) => !optional && !found.includes(name));
  if (missing) return `${inside(missing[0])} is missing`;
  const expected = members.filter(([name]) => found.includes(name)).map(([name]) => name);
  const misplaced = found.find((name, index) => name !== expected[index]);
  if (misplaced) return `${inside(misplaced)} is misplaced`;
  return first(members, ([name, its]) => (name in value ? wrongWith(value[name], its, inside(name)) : undefined));
}

/** The same for what a parser hides: a member that an object has twice. */
export function doubledMember(text) {
  const open = [];
  let last;
  for (const [token] of text.matchAll(/"(?:[^"\\]|\\.)*"|[{}[\]:]/g)) {
    if (token === "{" || token === "[") open.push(new Set());
    else if (token === "}" || token === "]") open.pop();
    else if (token === ":") {
      if (open.at(-1).has(last)) return `${last} is there twice`;
      open.at(-1).add(last);
    }
    last = token;
  }
}

function first(list, look) {
  for (const [index, item] of list.entries()) {
    const found = look(item, index);
    if (found) return found;
  }
}
