// Reads the fields of a text that people write, and names those that are wrong, missing, or mean nothing.

import { type JsonNode, WrittenFault } from "./written-json";

/** A value in a list, or the whole text. */
export interface Written {
  /** Undefined for lists and records. */
  readonly plain: string | number | boolean | null | undefined;
  /** Fields that `read` doesn't ask for are named as meaningless. */
  record<Result>(read: (fields: Fields) => Result): Result;
  number(): number;
}

/** A field must be there unless a value is given for its absence. */
export interface Fields {
  has(name: string): boolean;
  text<Missing = never>(name: string, ...missing: [] | [Missing]): string | Missing;
  number<Missing = never>(name: string, ...missing: [] | [Missing]): number | Missing;
  textOrNumber(name: string): string | number;
  /** Undefined unless it is switched on. */
  flag(name: string): true | undefined;
  oneOf<Word extends string>(name: string, words: readonly Word[]): Word | undefined;
  /** Empty without the field. */
  list<Item>(name: string, read: (item: Written) => Item): Item[];
  texts(name: string): Record<string, string>;
}

type Wanted = "text" | "number" | "textOrNumber" | "flag" | "list" | "record" | "word";

export function writtenIn(node: JsonNode, name: string, remark: (fault: WrittenFault) => void): Written {
  const wrong = (wanted: Wanted) => wrongField(node, name, wanted);
  return {
    plain: node.kind === "value" ? node.value : undefined,
    number() {
      if (node.kind !== "value" || typeof node.value !== "number") throw wrong("number");
      return node.value;
    },
    record(read) {
      if (node.kind !== "record") throw wrong("record");
      const { fields } = node;
      const asked = new Set<string>();

      function find(field: string): JsonNode | undefined {
        asked.add(field);
        return fields.get(field);
      }

      function value<Value, Missing>(
        field: string,
        wanted: Wanted,
        isRight: (value: unknown) => value is Value,
        missing: [] | [Missing],
      ): Value | Missing {
        const found = find(field);
        if (!found && missing.length > 0) return missing[0] as Missing;
        if (!found) throw new WrittenFault(node.from, { code: "season.missingField", params: { field } });
        if (found.kind !== "value" || !isRight(found.value)) throw wrongField(found, field, wanted);
        return found.value;
      }

      const result = read({
        has: (field) => find(field) !== undefined,
        text: (field, ...missing) => value(field, "text", isText, missing),
        number: (field, ...missing) => value(field, "number", isNumber, missing),
        textOrNumber: (field) => value(field, "textOrNumber", isTextOrNumber, []),
        flag: (field) => value(field, "flag", isFlag, [false]) || undefined,
        oneOf: (field, words) =>
          value(
            field,
            "word",
            (word): word is (typeof words)[number] => words.some((each) => each === word),
            [undefined],
          ),
        list(field, readItem) {
          const found = find(field);
          if (!found) return [];
          if (found.kind !== "list") throw wrongField(found, field, "list");
          return found.items.map((item) => readItem(writtenIn(item, field, remark)));
        },
        texts(field) {
          const found = find(field);
          if (!found) return {};
          if (found.kind !== "record") throw wrongField(found, field, "record");
          const texts = [...found.fields].map(([key, text]) => {
            if (text.kind !== "value" || !isText(text.value)) throw wrongField(text, key, "text");
            return [key, text.value];
          });
          return Object.fromEntries(texts) as Record<string, string>;
        },
      });
      for (const [field, { from }] of fields) {
        if (!asked.has(field))
          remark(new WrittenFault(from, { code: "season.unknownField", params: { field } }));
      }
      return result;
    },
  };
}

function wrongField({ from }: JsonNode, field: string, wanted: Wanted): WrittenFault {
  return new WrittenFault(from, {
    code: "season.wrongField",
    params: { field, wanted: { code: `season.wanted.${wanted}` } },
  });
}

const isText = (value: unknown): value is string => typeof value === "string";
const isNumber = (value: unknown): value is number => typeof value === "number" && Number.isFinite(value);
const isFlag = (value: unknown): value is boolean => typeof value === "boolean";
const isTextOrNumber = (value: unknown): value is string | number => isText(value) || isNumber(value);
