// Reads the fields of a text that people write, and names those that are wrong, missing, or mean nothing.

import { type JsonNode, type JsonRecord, type JsonValue, WrittenFault } from "./written-json";

/** A value in a list, or the whole text. */
export interface Written {
  /** Undefined for lists and records. */
  readonly plain: JsonValue["value"] | undefined;
  /** Fields that `read` doesn't ask for are named as meaningless. */
  record<Result>(read: (fields: Fields) => Result): Result;
  number(): number;
}

export interface Fields {
  has(name: string): boolean;
  /** The field must be there, unless `otherwise` says what its absence means. */
  text(name: string, otherwise?: string): string;
  number(name: string, otherwise?: number): number;
  optionalNumber(name: string): number | undefined;
  /** Undefined unless it is switched on. */
  flag(name: string): true | undefined;
  /** Undefined without the field. */
  oneOf<Word extends string>(name: string, words: readonly Word[]): Word | undefined;
  /** Empty without the field. */
  list<Item>(name: string, read: (item: Written) => Item): Item[];
}

type Remark = (fault: WrittenFault) => void;

/** `name` is the field in which the value stands, for whoever is told that it is wrong. */
export function writtenIn(node: JsonNode, name: string, remark: Remark): Written {
  return {
    plain: plainValueOf(node),
    number: () => numberIn(node, name),
    record(read) {
      if (node.kind !== "record") throw wrongField(node, name, "record");
      const asked = new Set<string>();
      const result = read(fieldsOf(node, asked, remark));
      for (const [field, { from }] of node.fields) {
        if (asked.has(field)) continue;
        remark(new WrittenFault(from, { code: "written.unknownField", params: { field } }));
      }
      return result;
    },
  };
}

/** Every name that is asked for is added to `asked`. */
function fieldsOf(record: JsonRecord, asked: Set<string>, remark: Remark): Fields {
  function find(name: string): JsonNode | undefined {
    asked.add(name);
    return record.fields.get(name);
  }

  function findNeeded(name: string): JsonNode {
    const found = find(name);
    if (found) return found;
    throw new WrittenFault(record.from, { code: "written.missingField", params: { field: name } });
  }

  return {
    has: (name) => find(name) !== undefined,
    text(name, otherwise) {
      if (otherwise !== undefined && !find(name)) return otherwise;
      return textIn(findNeeded(name), name);
    },
    number(name, otherwise) {
      if (otherwise !== undefined && !find(name)) return otherwise;
      return numberIn(findNeeded(name), name);
    },
    optionalNumber(name) {
      const found = find(name);
      return found && numberIn(found, name);
    },
    flag(name) {
      const found = find(name);
      if (!found) return undefined;
      const value = plainValueOf(found);
      if (typeof value !== "boolean") throw wrongField(found, name, "flag");
      return value ? true : undefined;
    },
    oneOf(name, words) {
      const found = find(name);
      if (!found) return undefined;
      const value = plainValueOf(found);
      const word = words.find((each) => each === value);
      if (word === undefined) throw wrongField(found, name, "word");
      return word;
    },
    list(name, readItem) {
      const found = find(name);
      if (!found) return [];
      if (found.kind !== "list") throw wrongField(found, name, "list");
      return found.items.map((item) => readItem(writtenIn(item, name, remark)));
    },
  };
}

function textIn(node: JsonNode, name: string): string {
  const value = plainValueOf(node);
  if (isText(value)) return value;
  throw wrongField(node, name, "text");
}

function numberIn(node: JsonNode, name: string): number {
  const value = plainValueOf(node);
  if (isNumber(value)) return value;
  throw wrongField(node, name, "number");
}

function plainValueOf(node: JsonNode): JsonValue["value"] | undefined {
  return node.kind === "value" ? node.value : undefined;
}

const isText = (value: unknown): value is string => typeof value === "string";
const isNumber = (value: unknown): value is number => typeof value === "number" && Number.isFinite(value);

type Wanted = "text" | "number" | "flag" | "list" | "record" | "word";

function wrongField({ from }: JsonNode, field: string, wanted: Wanted): WrittenFault {
  return new WrittenFault(from, {
    code: "written.wrongField",
    params: { field, wanted: { code: `written.wanted.${wanted}` } },
  });
}
