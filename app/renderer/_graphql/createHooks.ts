/*
 * Binds Apollo's hooks to one GraphQL document, so that components pass options alone and get the
 * document's types for answer and variables. The inner functions are named like hooks because they
 * are hooks, and must be called by React's rules.
 */
import type { OperationVariables, TypedDocumentNode } from "@apollo/client";
import {
  type SkipToken,
  useLazyQuery,
  useMutation,
  useQuery,
  useSubscription,
  useSuspenseQuery,
} from "@apollo/client/react";

/** The options are optional if the document has no variables. */
type OptionsOf<Options, Variables> = Record<string, never> extends Variables ? [options?: Options] : [options: Options];

export function createMutationHook<Answer, Variables extends OperationVariables>(
  document: TypedDocumentNode<Answer, Variables>,
) {
  // The options may be left out even if the document has variables, since these can also be passed
  // when the mutation is run.
  return function useOrvelMutation(options?: useMutation.Options<Answer, Variables>) {
    return useMutation<Answer, Variables>(document, options);
  };
}

export function createQueryHooks<Answer, Variables extends OperationVariables>(
  document: TypedDocumentNode<Answer, Variables>,
) {
  type Options = useQuery.Options<Answer, Variables>;
  type SuspenseOptions = useSuspenseQuery.Options<Variables>;
  // Callers take the hooks by position: normal, lazy, suspense. `as const` keeps a tuple, so each
  // position has its own type.
  return [
    function useOrvelQuery(...[options]: OptionsOf<Options | SkipToken, Variables>) {
      // The cast affects types alone: undefined or a skip token still reaches Apollo unchanged.
      return useQuery<Answer, Variables>(document, options as Options);
    },
    function useOrvelLazyQuery(options?: useLazyQuery.Options<Answer, Variables>) {
      return useLazyQuery<Answer, Variables>(document, options);
    },
    function useOrvelSuspenseQuery(...[options]: OptionsOf<SuspenseOptions | SkipToken, Variables>) {
      return useSuspenseQuery<Answer, Variables>(document, options as SuspenseOptions);
    },
  ] as const;
}

export function createSubscriptionHook<Answer, Variables extends OperationVariables>(
  document: TypedDocumentNode<Answer, Variables>,
) {
  type Options = useSubscription.Options<Answer, Variables>;
  // Unlike the query hooks, this one doesn't accept a skip token in its type.
  return function useOrvelSubscription(...[options]: OptionsOf<Options, Variables>) {
    return useSubscription<Answer, Variables>(document, options as Options);
  };
}
