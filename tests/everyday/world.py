"""What all worlds share: their rules are sentences that a user would say, and each step ends with a check.

A rule or a story that tells a known fault names it, and joins the fixed set when that name is removed with the mend."""
from hypothesis import HealthCheck, settings
from hypothesis.stateful import RuleBasedStateMachine, invariant, run_state_machine_as_test

stories = []
asked_for = set()


def spared(fault):
    """Whether to leave alone what shows this known fault. `--with FAULT` asks for it all the same."""
    return not asked_for & {fault, "all"}


def story(world, fault=None):
    """What a world has told once. Its steps can be copied from there."""
    return lambda steps: stories.append((world, fault, steps)) or steps


class World(RuleBasedStateMachine):
    @classmethod
    def explore(cls, examples):
        """Whether so many random stories have held, or a fixed set."""
        run_state_machine_as_test(cls, settings=settings(
            max_examples=examples or cls.fixed_examples, derandomize=not examples, stateful_step_count=cls.steps,
            deadline=None, database=None, print_blob=False, suppress_health_check=list(HealthCheck)))
        return True

    @invariant()
    def holds(self): self.check()


class Teller:
    """Takes the steps of a story."""

    def __init__(self, world): self.world = world

    def __getattr__(self, name):
        def step(**values):
            getattr(self.world, name)(**values)
            self.world.check()
        return step


def tell(world, steps):
    """Whether all has held."""
    state = world()
    try:
        state.begin()
        steps(Teller(state))
        return True
    except AssertionError as error:
        print(f"In the story {steps.__name__}: {error}", flush=True)
        return False
    finally: state.teardown()
