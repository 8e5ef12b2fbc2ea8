import { Icon } from "../_components/Icon.tsx";
import { TextBase } from "../_components/text/TextBase.tsx";
import { IconComponents } from "./IconComponents.ts";
import styles from "./ProductDrawer.module.css";
import type { ProductCategoryEntry, ProductEntry } from "./products.ts";

export function ProductCategory({ category }: { category: ProductCategoryEntry }) {
  return (
    <>
      <h2 className={styles.category}>{category.name}</h2>
      {category.products.map((product) => (
        <Product key={product.name} product={product} />
      ))}
    </>
  );
}

function Product({ product }: { product: ProductEntry }) {
  const { picture, color } = IconComponents[product.iconId];
  return (
    <a href={product.href} className={styles.product}>
      <span className={styles.tile} style={{ backgroundColor: color }} aria-hidden>
        <Icon of={picture} size={20} />
      </span>
      <span>
        <strong className={styles.name}>{product.name}</strong>
        {/* Makes screen readers pause before the description. */}
        <span className={styles.unseen}>:</span>
        <TextBase tag="p" size="small" dimmed>
          {product.description}
        </TextBase>
      </span>
    </a>
  );
}
