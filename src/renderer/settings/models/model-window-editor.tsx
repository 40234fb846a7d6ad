/*
 * Edits a model's two token limits as plain text. What is typed lies over the model's own values;
 * at each render both texts are parsed, and from the result follow the error, the Save button and
 * the mark for unsaved work. Saving hands both limits to the parent, and the typed text is dropped
 * once the model that comes back in the props agrees with it.
 */
import { useEffect, useState } from 'react';
import { Button } from '../../kit/button.tsx';
import { useUnsaved } from '../../kit/settings/leave-guard.tsx';
import { Labeled } from '../../kit/settings/setting-fields.tsx';
import type { ModelRecord } from '../../organisation/catalogue-records.ts';
import { parseTokenCount } from './token-count.ts';

type ModelWindow = Pick<ModelRecord, 'contextWindow' | 'maxOutputTokens'>;

interface ModelWindowEditorProps {
  readonly model: ModelWindow & Pick<ModelRecord, 'name'>;
  readonly busy: boolean;
  /**
   * Gets both limits, even if only one was changed.
   */
  readonly onSave: (saved: ModelWindow) => void;
}

/** How much a model reads and writes at once. What is typed stays until it is what the server keeps. */
export function ModelWindowEditor({ model, busy, onSave }: ModelWindowEditorProps) {
  // A key is missing until its field is touched, and the field then shows the model's value. A
  // field that was cleared holds '', which isn't missing, so it stays empty instead of jumping
  // back to the old number.
  const [typed, setTyped] = useState<{ readonly window?: string; readonly output?: string }>({});
  const {
    window: windowText = String(model.contextWindow ?? ''),
    output: outputText = String(model.maxOutputTokens ?? ''),
  } = typed;
  const contextWindow = parseTokenCount(windowText);
  const maxOutputTokens = parseTokenCount(outputText);
  // False as soon as one of the texts is invalid, so half of a pair can't be saved.
  const values = contextWindow !== 'invalid' && maxOutputTokens !== 'invalid' && { contextWindow, maxOutputTokens };
  const isChanged = values && (contextWindow !== model.contextWindow || maxOutputTokens !== model.maxOutputTokens);
  // Not simply the opposite of `isChanged`: with an invalid text both are false. Save is off then,
  // but the text still counts as unsaved.
  const isSaved = values !== false && !isChanged;
  useUnsaved(!isSaved);
  // With 8000 kept and 16000 typed, `isSaved` is false. Once the model arrives with 16000 it turns
  // true, the typed text goes, and the fields follow the model again. If saving fails the model
  // stays at 8000, and so does what was typed.
  useEffect(() => {
    if (isSaved) setTyped({});
  }, [isSaved]);
  return (
    <div className="flex flex-col gap-2">
      <div className="grid grid-cols-[1fr_1fr_auto] items-end gap-2">
        <Labeled
          label="Окно, токенов"
          name={`Окно модели ${model.name}, токенов`}
          placeholder="пусто: не знаем"
          inputMode="numeric"
          aria-invalid={contextWindow === 'invalid'}
          readOnly={busy}
          value={windowText}
          onChange={(text) => setTyped({ ...typed, window: text })}
        />
        <Labeled
          label="Максимум ответа, токенов"
          name={`Максимум ответа модели ${model.name}, токенов`}
          placeholder="пусто: не знаем"
          inputMode="numeric"
          aria-invalid={maxOutputTokens === 'invalid'}
          readOnly={busy}
          value={outputText}
          onChange={(text) => setTyped({ ...typed, output: text })}
        />
        <Button look="outline" off={busy || !isChanged} onClick={() => values && onSave(values)}>
          Сохранить
        </Button>
      </div>
      <p className={`text-small ${values ? 'text-muted-foreground' : 'text-destructive'}`}>
        {values
          ? 'С окном модель сжимает начало длинного разговора сама, а не обрывает его ошибкой. Без окна — не сжимает.'
          : 'Нужно целое число токенов больше нуля или пустое поле.'}
      </p>
    </div>
  );
}
