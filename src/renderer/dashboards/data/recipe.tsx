interface RecipeTabProps {
  /** Or of a slice. */
  readonly blockId: string;
}

/** How a block's numbers were computed. */
export const RecipeTab = ({ blockId }: RecipeTabProps) => <div data-recipe={blockId} />;
