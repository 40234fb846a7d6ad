/*
 * Joins the model picker to the workspace: the chosen id comes from the open chat's state, the
 * models and their status from the start state, and a change goes out through the actions.
 */
import { ModelPicker } from '../../../composer/model-picker/model-picker.tsx';
import { useSelected } from '../../../state/use-selected.ts';
import { chosenModel } from '../engine/engine-start.ts';
import { useWorkspace } from '../workspace-context.ts';

export function ChatModelPicker() {
  const { open, actions, start } = useWorkspace();
  const modelId = useSelected(open, (state) => state.modelId);
  const { models, catalog } = useSelected(start, (state) => state);
  return (
    <ModelPicker
      models={models}
      value={chosenModel(modelId, { models, catalog })}
      status={catalog}
      onChange={actions.changeModel}
    />
  );
}
